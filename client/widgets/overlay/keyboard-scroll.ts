import { isScrollable } from './touch-scroll.ts'

const FOCUSABLE = 'a[href], button:enabled, input:enabled, textarea:enabled, select:enabled, [tabindex="0"]'

/**
 * Keys scroll only what has the focus, and a dialog keeps the focus to itself: a long text in it needs a stop of its
 * own. Call it just before Tab moves on.
 */
export function makeTextReachable(scroller: HTMLElement | null) {
  if (!scroller) return
  if (isScrollable(scroller) && !scroller.querySelector(FOCUSABLE)) scroller.tabIndex = 0
  else scroller.removeAttribute('tabindex')
}
