import type { SoundCategory } from '../../../shared/style-packs/sound-categories.ts'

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

/** A sound of the service's own, for every player. */
export interface KestovaSound {
  id: string
  /** What templates call it. It never changes. */
  slug: string
  name: string
  category: SoundCategory
  /** Retired ones stand in no library. */
  active: boolean
  file: string
  durationMs: number
  /** Its place in the library. */
  place: number
}
