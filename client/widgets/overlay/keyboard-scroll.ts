import { isScrollable } from './touch-scroll.ts'

const FOCUSABLE = 'a[href], button:enabled, input:enabled, textarea:enabled, select:enabled, [tabindex="0"]'

/** Lets the keyboard scroll a long text in a dialog, by making the text focusable. Call it just before Tab moves on. */
export function makeTextReachable(scroller: HTMLElement | null) {
  if (!scroller) return
  if (isScrollable(scroller) && !scroller.querySelector(FOCUSABLE)) scroller.tabIndex = 0
  else scroller.removeAttribute('tabindex')
}
