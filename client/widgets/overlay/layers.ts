import { onScopeDispose, ref, toValue, watch, type MaybeRefOrGetter } from 'vue'

const open: symbol[] = []
const MOST_LAYERS = 10 // the next named layer is ten higher

/**
 * Dialogs and sheets share one layer, in which the one opened last is on top, whatever their order in the page. Bind
 * `layerStyle` to the overlay's outermost elements.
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
      if (!nowOpen) return // stays in its layer while it closes
      open.push(me)
      layerStyle.value = { zIndex: `calc(var(--layer-dialog) + ${Math.min(open.length, MOST_LAYERS) - 1})` }
    },
    { immediate: true },
  )
  onScopeDispose(leave)
  return { layerStyle, isOnTop: () => open.at(-1) === me }
}
