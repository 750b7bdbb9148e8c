import { api, optionalAuthJsonConfig } from '../../core/service/http.ts'
import type { Page, ReadResult } from '../../core/service/page.ts'
import { readResult } from '../../core/service/quiet.ts'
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

export const browseStylePacks = (query: {
  page: number
  size: number
  sort: PackSort
  search: string
}): Promise<ReadResult<Page<PackCard>>> =>
  readResult(
    api.get('/api/community/browse/styles', {
      ...optionalAuthJsonConfig(),
      query: { ...query, search: query.search.trim() || undefined },
    }),
    'Error browsing community styles:',
  )
