/*
 * Turns the press and the moves of one pointer into points on a surface. `dragging` holds its id
 * from the press on, and moves and ends of other pointers are ignored.
 */
import { onScopeDispose } from 'vue'
import { clamp } from '../../shared/clamp.ts'

/** Listeners for a surface on which a pointer chooses a point, given as shares of its width and height. */
export function useSurfaceDrag(onMove: (x: number, y: number) => void, onEnd: () => void) {
  let dragging: number | undefined

  function follow({ currentTarget, clientX, clientY }: PointerEvent) {
    if (!(currentTarget instanceof HTMLElement)) return
    const { left, top, width, height } = currentTarget.getBoundingClientRect()
    // 50 px into a width of 200 px gives 0.25. A side without length gives 0 instead of a division
    // by zero.
    onMove(width ? clamp((clientX - left) / width) : 0, height ? clamp((clientY - top) / height) : 0)
  }
  function end({ pointerId }: { pointerId?: number | undefined } = { pointerId: dragging }) {
    if (dragging === undefined || pointerId !== dragging) return
    // Cleared first, because a lost capture follows the release and must not call `onEnd` again.
    dragging = undefined
    onEnd()
  }
  onScopeDispose(() => end())

  return {
    pointerdown(event: PointerEvent) {
      if (event.button !== 0) return
      dragging = event.pointerId
      if (event.currentTarget instanceof HTMLElement) event.currentTarget.setPointerCapture(event.pointerId)
      follow(event)
    },
    pointermove(event: PointerEvent) {
      if (event.pointerId === dragging) follow(event)
    },
    pointerup: end,
    pointercancel: end,
    lostpointercapture: end,
  }
}
