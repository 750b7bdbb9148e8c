export type MediaKind = 'IMAGE' | 'VIDEO'

/** A file that travels with a clip, such as its separate tracks. */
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
