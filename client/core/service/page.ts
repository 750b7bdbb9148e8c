import type { PageRecord } from '../../../shared/service/pages.ts'

export type { Page, PageRecord } from '../../../shared/service/pages.ts'

export const isLastPage = (page: PageRecord | null | undefined) => !page || page.number + 1 >= page.totalPages

/** What a read answers that never fails: its data, or in one word why there is none. */
export type ReadResult<Data, Failure extends string = 'error'> =
  | { readonly status: 'ok'; readonly data: Data }
  | { readonly status: Failure }
