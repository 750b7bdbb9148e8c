/*
 * A pointer press starts a chain of timers that acts while the button is held, and the click after
 * it acts only if that chain hasn't.
 */
import { onScopeDispose } from 'vue'

const HOLD_MS = 400
const REPEAT_MS = 60

/** Listeners for a button that acts once when it is pressed, and repeatedly while it is held. */
export function useHeldPress(act: () => void) {
  let timer: number | undefined
  let hasRepeated = false

  function repeat(button: HTMLButtonElement) {
    if (button.disabled) return
    hasRepeated = true
    act()
    timer = window.setTimeout(repeat, REPEAT_MS, button)
  }
  function start({ button, currentTarget }: PointerEvent) {
    hasRepeated = false
    if (button !== 0 || !(currentTarget instanceof HTMLButtonElement)) return
    timer = window.setTimeout(repeat, HOLD_MS, currentTarget)
  }
  const stop = () => window.clearTimeout(timer)
  onScopeDispose(stop)

  return {
    pointerdown: start,
    pointerup: stop,
    pointerleave: stop,
    pointercancel: stop,
    click({ detail }: MouseEvent) {
      // A click by keyboard has no pointerdown before it, so `hasRepeated` may still be true from
      // an earlier hold and must not count.
      const isFromKeyboard = detail === 0
      if (isFromKeyboard || !hasRepeated) act()
    },
  }
}
