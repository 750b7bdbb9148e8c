import { watchDebounced } from '@vueuse/core'
import { computed, reactive, ref, shallowRef, toRaw, watch, type Ref, type WatchSource } from 'vue'
import { onReconnected } from './connection.ts'
import type { Page, ReadResult } from './page.ts'
import type { NothingToShow } from './quiet.ts'

const TYPING_MS = 300

export interface NumberedListOptions<Item> {
  /** Reads one page of what the screen shows now; `search` is trimmed, and empty without one. */
  read(page: number, size: number, search: string): Promise<ReadResult<Page<Item>, NothingToShow>>
  size?: number
  /** Where the list begins, for a page whose address says so. */
  start?: { readonly page?: number; readonly search?: string }
  /** What else chooses or orders the entries. After a change the list begins at its first page. */
  filters?: WatchSource[]
  /** An earlier list's `keep()`: this one shows the same until its first answer. */
  kept?: KeptPage<Item> | undefined
}

/** The page of a list that a player has left for one of its entries. */
export interface KeptPage<Item> {
  readonly items: readonly Item[]
  readonly total: number
  readonly place: { readonly page: number; readonly size: number }
}

export interface NumberedList<Item> {
  /**
   * The shown page. It stays until the next one has come, also when that fails; only a new search or filter that fails
   * empties it.
   */
  items: Item[]
  /** In all pages, as the service counts. */
  total: number
  /** Counts from 0. To change it is to turn to that page. */
  page: number
  /** Entries a page. After a change, the first one of those shown is still among them. */
  size: number
  /** What is typed. It is asked for once the typing rests. */
  search: string
  /** The ids of what is selected on the shown page; the next answer empties it. */
  selected: string[]
  readonly status: 'idle' | 'loading' | 'done' | 'error'
  /** Reads the page anew; after a failure, the one that failed. */
  load(): Promise<void>
  /** Undefined while nothing shows. */
  keep(): KeptPage<Item> | undefined
}

/**
 * A list of the service of which one page shows at a time. Nothing is read before the first `load`. Only the answer to
 * the newest question counts, and when a page has been emptied the one before it takes its place. A page that failed is
 * read again once the service can be reached again.
 */
export function useNumberedList<Item>({
  read,
  size: firstSize = 20,
  start = {},
  filters = [],
  kept,
}: NumberedListOptions<Item>): NumberedList<Item> {
  const items = ref([...(kept?.items ?? [])]) as Ref<Item[]>
  const [total, search] = [ref(kept?.total ?? 0), ref(start.search ?? '')]
  const selected = ref<string[]>([])
  const status = ref<NumberedList<Item>['status']>('idle')
  /** Which page was asked for last, which one shows, and which one the pager names. */
  let asked = kept?.place ?? { page: start.page ?? 0, size: firstSize }
  let shown = asked
  const place = shallowRef(asked)
  let question = 0
  /** The shown entries belong to the search or filter of before. */
  let isOutdated = false

  async function turnTo(page: number, size = place.value.size): Promise<void> {
    const mine = ++question
    asked = place.value = { page, size }
    status.value = 'loading'
    const answer = await read(page, size, search.value.trim())
    if (mine !== question) return
    if (answer.status !== 'ok') {
      place.value = shown
      if (isOutdated) [items.value, total.value, selected.value] = [[], 0, []]
      status.value = 'error'
      return
    }
    const { content, page: counted } = answer.data
    const count = counted?.totalElements ?? page * size + content.length
    if (content.length === 0 && page > 0) {
      const last = Math.ceil(count / size) - 1
      return turnTo(Math.max(0, Math.min(page - 1, last)))
    }
    items.value = [...content]
    total.value = count
    selected.value = []
    shown = place.value
    isOutdated = false
    status.value = 'done'
  }

  function beginAnew() {
    isOutdated = true
    void turnTo(0)
  }

  watchDebounced(() => search.value.trim(), beginAnew, { debounce: TYPING_MS })
  watch(filters, beginAnew)
  const load = () => turnTo(asked.page, asked.size)
  onReconnected(() => status.value === 'error' && load())

  return reactive({
    items,
    total,
    page: computed({ get: () => place.value.page, set: (page) => turnTo(page) }),
    size: computed({
      get: () => place.value.size,
      set: (size) => turnTo(Math.floor((shown.page * shown.size) / size), size),
    }),
    search,
    selected,
    status,
    load,
    keep: () => (items.value.length > 0 ? { items: toRaw(items.value), total: total.value, place: shown } : undefined),
  }) as NumberedList<Item>
}
