/** A picture or a sound that a player has uploaded for templates. */
export interface StyleAsset {
  id: string
  ownerId: string
  kind: 'IMAGE' | 'SOUND'
  name: string
  originalFilename: string
  file: string
  sizeBytes: number
  /** Of pictures. */
  width?: number
  height?: number
  /** Of sounds. */
  durationMs?: number
  communityShared: boolean
  /** The published templates that use it, by their ids. They keep it from being deleted, and show it to everybody. */
  publishedIn: readonly string[]
  createdAt: string
}

export type SoundCategory = 'MEME' | 'HYPE' | 'IMPACT' | 'UI' | 'OTHER'
