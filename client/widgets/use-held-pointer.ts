import { onScopeDispose } from 'vue'

/**
 * Follows the pointer that took hold of something, until it lets go. Put the listeners on whatever contains what can be
 * held. Other pointers are not heard meanwhile.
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
    /** `surface` gets all of the pointer's events from now on. */
    hold({ button, pointerId }: PointerEvent, surface: EventTarget | null, held: Held) {
      if (button !== 0 || current) return
      try {
        if (surface instanceof Element) surface.setPointerCapture(pointerId)
      } catch {
        return // it has let go already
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
