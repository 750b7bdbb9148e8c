import { useEventListener } from '@vueuse/core'

/**
 * Between the clicks of a double click a list may close up, or a question open. The second click then does nothing: it
 * was not meant for what has come to lie there.
 */
export function useDoubleClickGuard() {
  let pressed: Element | null = null
  const guard = (event: MouseEvent) => {
    const control = (event.target as Element).closest('button, a')
    if (event.detail < 2) pressed = control
    if (control === pressed) return
    event.preventDefault()
    event.stopImmediatePropagation()
  }
  useEventListener(document, 'click', guard, { capture: true })
}
