import { ref } from 'vue'

/** A shorter movement is a tap. */
const SWIPE_PX = 16

/** Listeners for something that is closed by swiping, and its position while it is swiped. */
export function useSwipeAway(onAway: () => void) {
  const translate = ref<string>()
  let start: PointerEvent | undefined

  const way = ({ clientX, clientY }: PointerEvent) =>
    start ? ([clientX - start.clientX, Math.min(0, clientY - start.clientY)] as const) : ([0, 0] as const)

  function end(event: PointerEvent) {
    const isSwipe = Math.hypot(...way(event)) > SWIPE_PX
    start = undefined
    if (isSwipe && event.type === 'pointerup') onAway()
    else translate.value = undefined
  }

  const listeners = {
    pointerdown(event: PointerEvent) {
      if (event.pointerType !== 'mouse') start = event
    },
    pointermove(event: PointerEvent) {
      if (!start) return
      const [across, down] = way(event)
      translate.value = `${across}px ${down}px`
    },
    pointerup: end,
    pointercancel: end,
  }
  return { translate, listeners }
}
