import { canPostCloudClip, canShareCloudClip, type CloudClip } from '../../cloud/index.ts'

/** What the cloud knows of an entry of the library. */
export interface CloudEntry {
  pinned: boolean
  pinning: boolean
  /** A friend sent it, or it is a copy of what a friend sent. */
  received: boolean
  reportable: boolean
  shareable: boolean
  postable: boolean
  posted: boolean
  sharedBy?: string
}

export const cloudEntryOf = (
  record: CloudClip,
  { pinning, received }: Pick<CloudEntry, 'pinning' | 'received'>,
): CloudEntry => ({
  pinned: record.pinned,
  pinning,
  received,
  reportable: record.origin === 'SHARE_CONNECT',
  shareable: canShareCloudClip(record),
  postable: canPostCloudClip(record),
  posted: Boolean(record.postId),
  ...(record.sharedByDisplayName && { sharedBy: record.sharedByDisplayName }),
})
