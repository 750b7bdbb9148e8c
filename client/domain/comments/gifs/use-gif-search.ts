import { useTimeoutFn } from '@vueuse/core'
import { computed, reactive, ref, watch, type Ref } from 'vue'
import { createPagedList, type PagedList } from '../../../core/service/paged-list.ts'
import { useGifProvider, type Gif } from './gif-provider.ts'

const TYPING_MS = 350

/** What the provider has for the text, or what is popular while there is none. */
export function useGifSearch(visible: Ref<boolean>) {
  const { trendingGifs, searchGifs } = useGifProvider()
  const text = ref('')
  /** What the list was asked for; undefined before the first time. */
  let shownQuery: string | undefined
  /** GIFs whose preview doesn't load. */
  const broken = reactive(new Set<string>())

  const list: PagedList<Gif> = createPagedList({
    idOf: ({ slug }: Gif) => slug,
    async read(number) {
      const query = shownQuery ?? ''
      const answer = await (query ? searchGifs(query, number + 1) : trendingGifs(number + 1))
      if (answer.status !== 'ok') return answer
      const { gifs, hasNext } = answer.data
      const known = new Set(list.items.map(({ slug }) => slug))
      // If a page has only known GIFs, there are no more, even if the provider says so.
      const hasMore = hasNext && gifs.some(({ slug }) => !known.has(slug))
      return { status: 'ok', data: { content: gifs, page: { number, totalPages: number + (hasMore ? 2 : 1) } } }
    },
  })

  function search() {
    shownQuery = text.value.trim()
    broken.clear()
    return list.reload()
  }
  const typing = useTimeoutFn(search, TYPING_MS, { immediate: false })
  watch(text, () => visible.value && typing.start())
  watch(
    visible,
    (isVisible) => {
      typing.stop()
      if (isVisible && shownQuery !== text.value.trim()) void search()
    },
    { immediate: true },
  )

  const gifs = computed(() => list.items.filter(({ slug }) => !broken.has(slug)))
  const view = computed(() => {
    const { status } = list.state
    if (gifs.value.length > 0) return 'gifs'
    if (status === 'loading' || status === 'idle') return 'loading'
    return status === 'error' || broken.size > 0 ? 'error' : 'empty'
  })

  return {
    text,
    gifs,
    view,
    state: list.state,
    search,
    loadMore: list.loadMore,
    drop: (slug: string) => broken.add(slug),
  }
}
