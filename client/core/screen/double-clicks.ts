import { useEventListener } from '@vueuse/core'
import { toValue, watch, type MaybeRefOrGetter } from 'vue'

const controlAt = ({ target }: Event) => (target as Element).closest('button, a')

/** Lets a click pass when it begins a series, or presses the same control as the one that did. */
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
 * Between the clicks of a double click a list may close up, or a question open. The second click then does nothing: it
 * was not meant for what has come to lie there. Nor does a key that is held down press what gets the focus next.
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
