/*
 * Links each sound folder to its icon and declares what the folder components share.
 */
import type { SoundRef } from '../../../../shared/style-packs/pack.ts'
import type { ResolvedSound } from '../../../domain/style-packs/style-assets.ts'
import type { useSoundPreview } from '../../../domain/style-packs/sound-preview.ts'
import type { StyleSounds } from '../library/use-style-sounds.ts'

/**
 * The keys define the SoundFolder type, so a folder added here must be handled wherever that type
 * is covered completely.
 */
export const SOUND_FOLDERS = {
  own: 'tabler-music',
  community: 'tabler-world',
  kestova: 'tabler-brand-kestova',
} as const
export type SoundFolder = keyof typeof SOUND_FOLDERS

export type SoundPick = ResolvedSound & { ref: SoundRef }
type SoundPreview = ReturnType<typeof useSoundPreview>

/** The inputs and events that all folders have. */
export interface FolderProps {
  sounds: StyleSounds
  full: boolean
  preview: SoundPreview
}
export interface FolderEvents {
  /**
   * The tuple lists the event's arguments: first the reference, then the sound's details.
   */
  pick: [ref: SoundRef, sound: { name: string; durationMs: number; url: string }]
}
