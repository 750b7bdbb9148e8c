import type { SoundCategory } from '../../../shared/style-packs/sound-categories.ts'

/** A picture or sound that a player has uploaded for templates. */
export interface StyleAsset {
  id: string
  ownerId: string
  kind: 'IMAGE' | 'SOUND'
  name: string
  originalFilename: string
  file: string
  sizeBytes: number
  /** Only for pictures. */
  width?: number
  height?: number
  /** Only for sounds. */
  durationMs?: number
  communityShared: boolean
  /**
   * The ids of the published templates that use it. As long as there are any, it can't be deleted, and everybody can
   * load it.
   */
  publishedIn: readonly string[]
  createdAt: string
}

/** A built-in sound for all players. */
export interface KestovaSound {
  id: string
  /** The name that templates contain. It never changes. */
  slug: string
  name: string
  category: SoundCategory
  /** Retired sounds are false, and not shown in the library. */
  active: boolean
  file: string
  durationMs: number
  /** The position in the library. */
  place: number
}
