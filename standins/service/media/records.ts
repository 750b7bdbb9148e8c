export type MediaKind = 'IMAGE' | 'VIDEO'

/** A file that belongs to a clip, such as a separate sound track. */
export interface Companion {
  kind: string
  file: string
  sizeBytes: number
  contentHash?: string | undefined
  details?: string | undefined
}

/** An upload that was announced and isn't a clip or a post yet. */
export interface Upload {
  uploadId: string
  ownerId: string
  purpose: 'post' | 'library'
  file: string
  contentType: string
  sizeBytes: number
  contentHash?: string | undefined
  poster?: string | undefined
  companions: readonly Companion[]
  replacesCloudClipId?: string | undefined
  expiresAt: string
}
