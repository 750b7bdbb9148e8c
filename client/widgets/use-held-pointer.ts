import { onScopeDispose } from 'vue'

/**
 * Follows one pointer from the press until its release, and ignores all others meanwhile. Put the listeners on an
 * element that contains everything that can be dragged.
 */
export function useHeldPointer<Held>(
  onMove: (held: Held, event: PointerEvent) => void,
  onHold: (isHeld: boolean) => void,
) {
  let current: { pointerId: number; held: Held } | undefined

  function end({ pointerId } = { pointerId: current?.pointerId }) {
    if (!current || pointerId !== current.pointerId) return
    current = undefined
    onHold(false)
  }
  onScopeDispose(() => end())

  return {
    /** Starts to follow the pointer. From then on, `surface` gets all of its events. */
    hold({ button, pointerId }: PointerEvent, surface: EventTarget | null, held: Held) {
      if (button !== 0 || current) return
      try {
        if (surface instanceof Element) surface.setPointerCapture(pointerId)
      } catch {
        return // the pointer was already released
      }
      current = { pointerId, held }
      onHold(true)
    },
    listeners: {
      pointermove(event: PointerEvent) {
        if (event.pointerId === current?.pointerId) onMove(current.held, event)
      },
      pointerup: end,
      pointercancel: end,
      lostpointercapture: end,
    },
  }
}
