import { useResizeObserver } from '@vueuse/core'
import { computed, watch } from 'vue'

/** Scrolls a row until its chosen item is in the middle. On a phone, the row may be wider than the screen. */
export function useChosenInSight(row: () => HTMLElement | null | undefined, chosen: () => unknown) {
  function bringIntoSight() {
    const element = row()
    const item = element?.querySelector<HTMLElement>('[data-state=active], [data-state=on]')
    if (element && item) element.scrollLeft = item.offsetLeft - (element.clientWidth - item.offsetWidth) / 2
  }
  useResizeObserver(computed(row), bringIntoSight) // also when it is first drawn
  watch(chosen, bringIntoSight, { flush: 'post' })
}
