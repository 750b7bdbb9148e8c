import type { LocationQuery } from 'vue-router'

/** What the address of a gallery contains. */
export interface GalleryQuery<Sort extends string = string> {
  sort: Sort
  search: string
  page: number
}

/** The possible orders. The first is the default. */
export type Sorts<Sort extends string> = readonly [Sort, ...Sort[]]

export function readBrowseQuery<Sort extends string>(
  { sort, search, page }: LocationQuery,
  sorts: Sorts<Sort>,
): GalleryQuery<Sort> {
  const number = Number(page)
  return {
    sort: sorts.find((each) => each === sort) ?? sorts[0],
    search: typeof search === 'string' ? search : '',
    page: Number.isFinite(number) && number > 0 ? Math.floor(number) : 0,
  }
}

/** Leaves out the first page and an empty search. */
export const writeBrowseQuery = ({ sort, search, page }: GalleryQuery): Record<string, string> => ({
  sort,
  ...(search && { search }),
  ...(page > 0 && { page: String(page) }),
})
