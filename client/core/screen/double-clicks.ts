import { useEventListener } from '@vueuse/core'

const controlAt = ({ target }: Event) => (target as Element).closest('button, a')

function guardKey(event: KeyboardEvent) {
  if (event.repeat && event.key === 'Enter' && controlAt(event)) event.preventDefault()
}

/**
 * Between the clicks of a double click a list may close up, or a question open. The second click then does nothing: it
 * was not meant for what has come to lie there. Nor does a key that is held down press what gets the focus next.
 */
export function useDoubleClickGuard() {
  let pressed: Element | null = null

  function guardClick(event: MouseEvent) {
    if (event.detail < 2) pressed = controlAt(event)
    if (controlAt(event) === pressed) return
    event.preventDefault()
    event.stopImmediatePropagation()
  }
  useEventListener(document, 'click', guardClick, { capture: true })
  useEventListener(document, 'keydown', guardKey, { capture: true })
}
