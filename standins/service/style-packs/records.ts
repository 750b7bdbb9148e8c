import type { z } from 'zod'
import type { PackVisibility, PreviewStatus } from '../../../shared/service/style-packs.ts'
import type { stylePackSchema } from '../../../shared/style-packs/pack.ts'

/** A template as its author wrote it, without what is left to the defaults. */
export type PackDefinition = z.input<typeof stylePackSchema>

/** A demo clip in the template. */
export interface PackPreview {
  demoClipId: string
  status: PreviewStatus
  /** A picture that is there already; others are taken from the film. */
  poster?: string
}

export interface PackVersion {
  versionId: string
  versionNumber: number
  createdAt: string
  note?: string | undefined
  definition: PackDefinition
  /** Tells its text from others. */
  sourceHash: string
  previews: readonly PackPreview[]
  /** When its previews were last begun. */
  previewsBegunAt: string
}

/** A template that a player has published, or copied from another's. */
export interface SharedPack {
  packId: string
  ownerId: string
  /** Of the template on the owner's computer. */
  sourcePackId: string
  visibility: PackVisibility
  /** Oldest first; none for a copy that has not been published yet. */
  versions: readonly PackVersion[]
  /** A copy, until its owner publishes it. */
  draftDefinition?: PackDefinition | undefined
  forkedFrom?: { packId: string; versionNumber: number } | undefined
  /** Which version each player has saved, by their ids. */
  saves: Readonly<Record<string, number>>
  /** People who are not among the sample players. */
  crowd: { saves: number; forks: number }
}
