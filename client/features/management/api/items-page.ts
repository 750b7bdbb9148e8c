import type { ItemsPage } from '../../../../shared/service/management/items.ts'
import type { Page } from '../../../core/service/page.ts'

export const toPage = <Item>({ items, total }: ItemsPage<Item>, number: number, size: number): Page<Item> => ({
  content: items,
  page: { number, totalPages: Math.ceil(total / size), totalElements: total },
})

/** One page of a list that the service always sends whole. */
export const pageIn = <Item>(all: readonly Item[], number: number, size: number): Page<Item> =>
  toPage({ items: all.slice(number * size, (number + 1) * size), total: all.length }, number, size)

/** Empty words and missing choices are not asked for. */
export const given = <Value extends string>(value: Value | '' | undefined) => value || undefined
