import { isBodyScrollLocked } from './scroll-lock.ts'

const DRAG_IGNORED = 'input[type="range"], [role="slider"], [draggable="true"], [data-sheet-drag-ignore]'
const FORM_FIELD = 'input, textarea, select, [contenteditable]:not([contenteditable="false"])'

const elementOf = (target: EventTarget | null) => (target instanceof Element ? target : null)

/** Sliders and elements that can be dragged need the touch themselves. */
export const isDragIgnored = (target: EventTarget | null) => !!elementOf(target)?.closest(DRAG_IGNORED)

export const isFormField = (target: EventTarget | null) => !!elementOf(target)?.closest(FORM_FIELD)

export function isScrollable(element: Element) {
  const { overflowY } = getComputedStyle(element)
  return (overflowY === 'auto' || overflowY === 'scroll') && element.scrollHeight > element.clientHeight
}

function* scrollablesFrom(element: Element | null, container: Element) {
  for (let each = element; each && container.contains(each); each = each.parentElement) {
    if (isScrollable(each)) yield each
  }
}

/** The closest scrollable element, from this one upwards, but inside the container. */
export const nearestScrollable = (element: Element | null, container: Element): Element | undefined =>
  scrollablesFrom(element, container).next().value ?? undefined

/**
 * Whether something under the finger can still scroll. "down": the finger moves down, so that content scrolls towards
 * its start.
 */
export function canScrollFurther(target: EventTarget | null, direction: 'up' | 'down', container: Element) {
  for (const { scrollTop, clientHeight, scrollHeight } of scrollablesFrom(elementOf(target), container)) {
    if (direction === 'down' ? scrollTop > 0 : scrollTop + clientHeight < scrollHeight - 1) return true
  }
  return false
}

/**
 * Stops touches on an overlay from scrolling the page behind it, while `isActive` returns true. Returns a function that
 * removes this.
 */
export function useTouchScrollGuard(layer: HTMLElement, isActive: () => boolean) {
  let start: { x: number; y: number } | undefined

  function onStart({ touches, target }: TouchEvent) {
    const [touch] = touches
    const free = touches.length === 1 && !isFormField(target) && !isDragIgnored(target)
    start = touch && free ? { x: touch.clientX, y: touch.clientY } : undefined
  }

  function onMove(event: TouchEvent) {
    const [touch] = event.touches
    if (!start || !touch || !isActive() || !isBodyScrollLocked()) return
    const [across, down] = [touch.clientX - start.x, touch.clientY - start.y]
    if (Math.abs(down) <= Math.abs(across)) return
    if (event.cancelable && !canScrollFurther(event.target, down > 0 ? 'down' : 'up', layer)) event.preventDefault()
  }

  layer.addEventListener('touchstart', onStart, { passive: true })
  layer.addEventListener('touchmove', onMove, { passive: false })
  return () => {
    layer.removeEventListener('touchstart', onStart)
    layer.removeEventListener('touchmove', onMove)
  }
}
