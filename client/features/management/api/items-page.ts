import type { Page } from '../../../core/service/page.ts'

/** The other form in which the management API gives a page. */
export interface ItemsPage<Item> {
  readonly items: readonly Item[]
  readonly total: number
}

export const toPage = <Item>({ items, total }: ItemsPage<Item>, number: number, size: number): Page<Item> => ({
  content: items,
  page: { number, totalPages: Math.ceil(total / size), totalElements: total },
})

/** Empty words and missing choices are not asked for. */
export const given = <Value extends string>(value: Value | '' | undefined) => value || undefined
