import { useEventListener } from '@vueuse/core'
import { toValue, watch, type MaybeRefOrGetter } from 'vue'

const controlAt = ({ target }: Event) => (target as Element).closest('button, a')

/** Lets a click through if it is the first of a double click, or on the same control as the first. */
function createClickGuard() {
  let pressed: Element | null = null
  return {
    check(event: MouseEvent) {
      if (event.detail < 2) pressed = controlAt(event)
      if (controlAt(event) === pressed) return
      event.preventDefault()
      event.stopImmediatePropagation()
    },
    forget: () => (pressed = null),
  }
}

function guardKey(event: KeyboardEvent) {
  if (event.repeat && event.key === 'Enter' && controlAt(event)) event.preventDefault()
}

/**
 * Between the two clicks of a double click, a row may disappear or a dialog open. The second click would then press
 * whatever is there now, so it is ignored. The same goes for a key that is held down while the focus moves.
 */
export function useDoubleClickGuard() {
  useEventListener(document, 'click', createClickGuard().check, { capture: true })
  useEventListener(document, 'keydown', guardKey, { capture: true })
}

/** The same for the clicks in an overlay, which the first half of a double click may have opened under the pointer. */
export function useOverlayClickGuard(isOpen: MaybeRefOrGetter<boolean>) {
  const { check, forget } = createClickGuard()
  watch(() => toValue(isOpen), forget)
  return check
}
