import { computed, reactive, ref, watch } from 'vue'
import { useRoute, useRouter } from 'vue-router'
import { useIsLeaving } from '../../../core/navigation/leaving.ts'
import { type ListReturn, useReturningList } from '../../../core/navigation/returning-list.ts'
import type { Page, ReadResult } from '../../../core/service/page.ts'
import { type GalleryQuery, readBrowseQuery, type Sorts, writeBrowseQuery } from './browse-query.ts'

export const PAGE_SIZE = 24

interface GalleryOptions<Item, Sort extends string> {
  sorts: Sorts<Sort>
  browse: (query: GalleryQuery<Sort> & { size: number }) => Promise<ReadResult<Page<Item>>>
  /** For a player who comes back. */
  place: ListReturn
  /** Called with each address that the gallery writes itself. */
  onWrite: (address: string) => void
}

/** A public list whose search, order and page are in the address. */
export function useGallery<Item, Sort extends string>({ sorts, browse, place, onWrite }: GalleryOptions<Item, Sort>) {
  const route = useRoute()
  const router = useRouter()
  const first = readBrowseQuery(route.query, sorts)
  const sort = ref<string>(first.sort)
  const list = useReturningList<Item>(place, {
    read: (page, size, search) => browse({ page, size, sort: sort.value as Sort, search }),
    size: PAGE_SIZE,
    start: first,
    filters: [sort],
  })

  /** While the player is leaving, the address must not be written: that would cancel the navigation. */
  const isLeaving = useIsLeaving()

  /** The search text of the present answer. "Nothing found" is about this, not about what is being typed. */
  const asked = ref(first.search)
  watch(
    () => list.status,
    (status) => {
      if (status !== 'done') return
      asked.value = list.search.trim()
      const query = writeBrowseQuery({ sort: sort.value, search: asked.value, page: list.page })
      const isPlain =
        Object.keys(route.query).length === 0 && Object.keys(query).length === 1 && sort.value === first.sort
      if (isPlain || isLeaving()) return
      const target = router.resolve({ query })
      onWrite(target.fullPath)
      void router.replace(target)
    },
  )

  return reactive({
    list,
    sorts,
    sort,
    asked,
    isFirstLoad: computed(() => list.status === 'loading' && list.items.length === 0),
  })
}
