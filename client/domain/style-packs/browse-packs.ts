import { browseCommunity, type BrowseQuery } from '../../core/service/browse.ts'
import type { PackDetail } from './community-packs.ts'

export const PACK_SORTS = ['POPULAR', 'RECENT', 'ALPHABETICAL'] as const
export type PackSort = (typeof PACK_SORTS)[number]

/** A template in the gallery. */
export interface PackCard {
  packId: string
  name: string
  posterUrl?: string
  videoUrl?: string
  format: string
  durationSec?: number
  /** What its rules wait for. */
  triggers: readonly unknown[]
  elementCount: number
  triggerCount: number
  saveCount: number
  savedVersionNumber: number | null
  forkedFrom?: PackDetail['forkedFrom']
  author?: PackDetail['author']
}

export const browseStylePacks = (query: BrowseQuery & { readonly sort: PackSort }) =>
  browseCommunity<PackCard>('styles', query)
