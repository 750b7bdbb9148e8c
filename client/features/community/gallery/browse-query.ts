import type { LocationQuery } from 'vue-router'
import { PACK_SORTS, type PackSort } from '../../../domain/style-packs/browse-packs.ts'

/** What the gallery's address says. */
export interface BrowseQuery {
  sort: PackSort
  search: string
  page: number
}

export function readBrowseQuery({ sort, search, page }: LocationQuery): BrowseQuery {
  const number = Number(page)
  return {
    sort: PACK_SORTS.find((each) => each === sort) ?? PACK_SORTS[0],
    search: typeof search === 'string' ? search : '',
    page: Number.isFinite(number) && number > 0 ? Math.floor(number) : 0,
  }
}

/** The first page and an empty search go without saying. */
export const writeBrowseQuery = ({ sort, search, page }: BrowseQuery): Record<string, string> => ({
  sort,
  ...(search && { search }),
  ...(page > 0 && { page: String(page) }),
})
