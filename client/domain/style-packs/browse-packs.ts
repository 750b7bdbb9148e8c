/*
 * Asks the service for one page of the styles that players share, in the chosen order and narrowed
 * by search text, and passes the request through `readResult`.
 */
import type { PageQuery } from '../../../shared/service/pages.ts'
import { ask } from '../../core/service/ask.ts'
import { readResult } from '../../core/service/quiet.ts'

export type { PackCard } from '../../../shared/service/style-packs.ts'

export const PACK_SORTS = ['POPULAR', 'RECENT', 'ALPHABETICAL'] as const
type PackSort = (typeof PACK_SORTS)[number]

const CARD = { packId: '', triggers: [] } as const

/**
 * Blank search text becomes undefined after trimming, so two spaces ask the same as no search.
 */
export const browseStylePacks = ({
  search,
  ...query
}: PageQuery & { readonly sort: PackSort; readonly search: string }) =>
  readResult(
    ask(
      'GET /api/community/browse/styles',
      { query: { ...query, search: search.trim() || undefined } },
      { needs: { content: [CARD] } },
    ),
    'Error browsing community styles:',
  )
