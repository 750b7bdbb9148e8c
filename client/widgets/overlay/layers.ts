import { onScopeDispose, ref, toValue, watch, type MaybeRefOrGetter } from 'vue'

const open: symbol[] = []
const MOST_LAYERS = 10 // the next named layer lies ten above

/**
 * Modals and sheets share one layer; among them the one opened last lies on top, whatever their order in the page.
 * `layerStyle` belongs on the overlay's outermost elements.
 */
export function useOverlayLayer(isOpen: MaybeRefOrGetter<boolean>) {
  const me = Symbol('overlay')
  const layerStyle = ref({ zIndex: 'var(--layer-dialog)' })

  const leave = () => {
    const place = open.indexOf(me)
    if (place >= 0) open.splice(place, 1)
  }
  watch(
    () => toValue(isOpen),
    (nowOpen) => {
      leave()
      if (!nowOpen) return // keeps its place while it goes away
      open.push(me)
      layerStyle.value = { zIndex: `calc(var(--layer-dialog) + ${Math.min(open.length, MOST_LAYERS) - 1})` }
    },
    { immediate: true },
  )
  onScopeDispose(leave)
  return { layerStyle, isOnTop: () => open.at(-1) === me }
}
