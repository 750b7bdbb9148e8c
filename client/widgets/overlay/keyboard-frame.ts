import { onScopeDispose, readonly, shallowRef } from 'vue'
import { isBodyScrollLocked, scrollPageTopWhileLocked } from './scroll-lock.ts'
import { isFormField, nearestScrollable } from './touch-scroll.ts'

/** The visible part of the screen while the on-screen keyboard is open, in pixels. */
export interface KeyboardFrame {
  readonly top: number
  readonly height: number
  readonly covered: number
}

const SMALLEST_KEYBOARD_PX = 60

export const isEditingText = () => isFormField(document.activeElement)

/** Keeps track of the on-screen keyboard between `start` and `stop`. */
export function useKeyboardFrame(onChange: (frame: KeyboardFrame | undefined) => void = () => {}) {
  const frame = shallowRef<KeyboardFrame>()
  let baseline = 0

  function measure(): KeyboardFrame | undefined {
    if (!isEditingText()) baseline = window.innerHeight
    const viewport = window.visualViewport
    if (!viewport) return undefined
    // Some phones shrink the window for the keyboard, others only the visual viewport.
    const height = Math.max(window.innerHeight, baseline)
    const covered = Math.round(height - viewport.height)
    if (!isEditingText() || covered <= SMALLEST_KEYBOARD_PX) return undefined
    return { top: Math.max(0, Math.round(viewport.offsetTop)), height, covered }
  }

  function update() {
    let next = measure()
    if (isBodyScrollLocked() && ((next?.top ?? 0) > 0 || window.scrollY > 0)) {
      scrollPageTopWhileLocked()
      next = measure()
    }
    frame.value = next
    onChange(next)
  }

  function start() {
    stop()
    baseline = window.innerHeight
    window.visualViewport?.addEventListener('resize', update)
    window.visualViewport?.addEventListener('scroll', update)
  }

  function stop() {
    frame.value = undefined
    window.visualViewport?.removeEventListener('resize', update)
    window.visualViewport?.removeEventListener('scroll', update)
  }

  onScopeDispose(stop)
  return { frame: readonly(frame), start, stop }
}

/** Scrolls only as far as necessary to show the lower edge of the focused field. */
export function revealFocusedField(container: Element | null | undefined) {
  const field = document.activeElement
  const scroller = container && field && nearestScrollable(field.parentElement, container)
  if (!scroller) return
  const [inner, outer] = [field.getBoundingClientRect(), scroller.getBoundingClientRect()]
  const hidden = inner.bottom - outer.bottom
  if (hidden > 0) scroller.scrollTop += Math.min(hidden, Math.max(0, inner.top - outer.top))
}
