import { useResizeObserver } from '@vueuse/core'
import { nextTick, ref, watch, type ShallowRef } from 'vue'

/**
 * True while the row's words don't fit beside each other, so that its buttons show their icons only. `content` changes
 * with the words.
 */
export function useCompactRow(row: Readonly<ShallowRef<HTMLElement | null>>, content: () => unknown) {
  const isCompact = ref(false)
  let neededPx = 0

  function measure() {
    const element = row.value
    if (!element) return
    if (isCompact.value) {
      if (element.clientWidth >= neededPx) isCompact.value = false
    } else if (element.scrollWidth > element.clientWidth) {
      neededPx = element.scrollWidth
      isCompact.value = true
    }
  }

  useResizeObserver(row, measure)
  watch(content, async () => {
    isCompact.value = false
    await nextTick()
    measure()
  })
  return isCompact
}
