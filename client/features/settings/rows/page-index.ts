import { useEventListener, useIntersectionObserver, useMutationObserver } from '@vueuse/core'
import { ref, shallowRef, watch, type Ref } from 'vue'
import { scrollMotion } from '../../../core/screen/motion.ts'

const MARK = 'data-settings-index'
/** During a smooth scroll, other entries are passed. They aren't marked for this long. */
const SCROLL_MS = 1000

export interface IndexEntry {
  label: string
  element: HTMLElement
}

const isSame = (one: readonly IndexEntry[], other: readonly IndexEntry[]) =>
  one.length === other.length &&
  one.every(({ element, label }, place) => element === other[place]?.element && label === other[place].label)

const startsAbove = (element: Element, px: number) => element.getBoundingClientRect().top < px

type Part = Readonly<Ref<HTMLElement | null>>

/** Lists the marked elements in `content`, and finds out which one is visible. */
export function usePageIndex(content: Part, scroller: Part) {
  const entries = shallowRef<readonly IndexEntry[]>([])
  const active = ref(0)
  const inView = new Set<Element>()
  let heldUntil = 0

  function collect() {
    const marked = content.value?.querySelectorAll<HTMLElement>(`[${MARK}]`) ?? []
    const found = Array.from(marked, (element) => ({ element, label: element.getAttribute(MARK)?.trim() ?? '' }))
    const named = found.filter(({ label }) => label)
    if (isSame(named, entries.value)) return
    inView.clear()
    entries.value = named
    active.value = Math.max(0, Math.min(active.value, named.length - 1))
  }

  function follow() {
    const box = scroller.value
    if (!box || Date.now() < heldUntil) return
    const isAtEnd = box.scrollHeight > box.clientHeight && box.scrollTop + box.clientHeight >= box.scrollHeight - 1
    const { top } = box.getBoundingClientRect()
    const first = entries.value.findIndex(({ element }) => inView.has(element))
    // In the middle of a long group, the group's title is above the visible part.
    const place = first >= 0 ? first : entries.value.findLastIndex(({ element }) => startsAbove(element, top))
    if (isAtEnd) active.value = entries.value.length - 1
    else if (place >= 0) active.value = place
  }

  watch(content, collect, { immediate: true, flush: 'post' })
  useMutationObserver(content, collect, { subtree: true, childList: true, attributeFilter: [MARK] })
  useIntersectionObserver(
    () => entries.value.map(({ element }) => element),
    (changes) => {
      for (const { target, isIntersecting } of changes) inView[isIntersecting ? 'add' : 'delete'](target)
      follow()
    },
    // The upper edge is moved down, because the end of the previous entry is still visible after scrolling to an entry.
    { root: scroller, rootMargin: '-20px 0px -65% 0px' },
  )
  useEventListener(scroller, 'scroll', follow, { passive: true })

  return {
    entries,
    active,
    go(place: number) {
      active.value = place
      heldUntil = Date.now() + SCROLL_MS
      entries.value[place]?.element.scrollIntoView({ behavior: scrollMotion(), block: 'start' })
    },
  }
}
