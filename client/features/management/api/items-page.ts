import type { ItemsPage } from '../../../../shared/service/management/items.ts'
import type { Page } from '../../../core/service/page.ts'

export const toPage = <Item>({ items, total }: ItemsPage<Item>, number: number, size: number): Page<Item> => ({
  content: items,
  page: { number, totalPages: Math.ceil(total / size), totalElements: total },
})

/** A page of a list that the service only sends as a whole. */
export const pageIn = <Item>(all: readonly Item[], number: number, size: number): Page<Item> =>
  toPage({ items: all.slice(number * size, (number + 1) * size), total: all.length }, number, size)

/** Leaves out empty texts and choices. */
export const given = <Value extends string>(value: Value | '' | undefined) => value || undefined
