import type { Experience } from '../games/records.ts'
import type { Companion, MediaKind } from '../media/records.ts'

export interface CloudClip {
  cloudClipId: string
  ownerId: string
  /** The id of the upload that brought the file. */
  uploadId?: string | undefined
  file: string
  poster?: string | undefined
  filmstrip?: string | undefined
  /**
   * The file that others get instead of `of`. If `of` has no private data, it is the same file. Earlier versions checked
   * less, so it only counts with `isChecked`.
   */
  copy?: { of: string; file: string; isChecked?: boolean } | undefined
  title?: string | undefined
  gameName?: string | undefined
  ugc?: Experience | undefined
  manifest?: string | undefined
  durationSec?: number | undefined
  capturedAt?: string | undefined
  createdAt: string
  sizeBytes: number
  origin: string
  status: 'READY' | 'PROCESSING' | 'FAILED'
  mediaKind: MediaKind
  safetyStatus: 'APPROVED' | 'PENDING' | 'FLAGGED'
  render?: boolean | undefined
  postId?: string | undefined
  pinned: boolean
  contentHash?: string | undefined
  sharedBy?: string | undefined
  /** The id of the sender's clip, if this one is a copy of it. */
  sharedFrom?: string | undefined
  shareToken?: string | undefined
  companions: readonly Companion[]
}
