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

/** Which part of a list is asked for. */
export interface PageQuery {
  readonly page?: number
  readonly size?: number
}
