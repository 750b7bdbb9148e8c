import type { z } from 'zod'
import type { PackVisibility, PreviewStatus } from '../../../shared/service/style-packs.ts'
import type { stylePackSchema } from '../../../shared/style-packs/pack.ts'

/** A template as its author has written it, without the default values. */
export type PackDefinition = z.input<typeof stylePackSchema>

/** A sample clip with the template. */
export interface PackPreview {
  demoClipId: string
  status: PreviewStatus
  /** The file of a preview picture. Without one, a frame of the video is used. */
  poster?: string
}

export interface PackVersion {
  versionId: string
  versionNumber: number
  createdAt: string
  note?: string | undefined
  definition: PackDefinition
  /** A hash of the definition, to see whether it has changed. */
  sourceHash: string
  previews: readonly PackPreview[]
  /** When the service last started to make the previews. */
  previewsBegunAt: string
}

/** A template that a player has published, or copied from another player. */
export interface SharedPack {
  packId: string
  ownerId: string
  /** The template's id on its owner's computer. */
  sourcePackId: string
  visibility: PackVisibility
  /** Oldest first. Empty for a copy that hasn't been published yet. */
  versions: readonly PackVersion[]
  /** The content of a copy that hasn't been published yet. */
  draftDefinition?: PackDefinition | undefined
  forkedFrom?: { packId: string; versionNumber: number } | undefined
  /** The version that each player has saved, by player id. */
  saves: Readonly<Record<string, number>>
  /** Additional numbers for the samples. */
  crowd: { saves: number; forks: number }
}
