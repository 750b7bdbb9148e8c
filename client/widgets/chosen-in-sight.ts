import { onMounted, watch } from 'vue'

/** On a phone, a row may hold more than fits: it moves until what is chosen stands in its middle. */
export function useChosenInSight(row: () => HTMLElement | null | undefined, chosen: () => unknown) {
  function bringIntoSight() {
    const element = row()
    const item = element?.querySelector<HTMLElement>('[data-state=active], [data-state=on]')
    if (element && item) element.scrollLeft = item.offsetLeft - (element.clientWidth - item.offsetWidth) / 2
  }
  onMounted(bringIntoSight)
  watch(chosen, bringIntoSight, { flush: 'post' })
}
