/** Where one page of a list stands in the whole. */
export interface PageRecord {
  /** Counts from 0. */
  readonly number: number
  readonly totalPages: number
  readonly totalElements?: number
}

export interface Page<Item> {
  readonly content: readonly Item[]
  readonly page?: PageRecord
}

export const isLastPage = (page: PageRecord | null | undefined) => !page || page.number + 1 >= page.totalPages

/** What a read answers that never fails: its data, or in one word why there is none. */
export type ReadResult<Data, Failure extends string = 'error'> =
  | { readonly status: 'ok'; readonly data: Data }
  | { readonly status: Failure }
