/*
 * Turns touches on the sheet's content into drags of the sheet. A touch is at first only a
 * candidate, with its starting height in `startY`. Once it has moved down far enough, the drag
 * starts, and moves are passed on until the finger lifts, the touch is cancelled or a second
 * finger lands.
 */
import { canScrollFurther, isDragIgnored, nearestScrollable } from './touch-scroll.ts'
import type { useSheetDrag } from './use-sheet-drag.ts'

const DRAG_SLOP_PX = 8

/**
 * Lets the player drag the bottom sheet by its content, once the content can't scroll any further. Returns a function
 * that removes this.
 */
export function dragByContent(
  content: HTMLElement,
  {
    drag,
    isKeyboardUp,
    onBegin,
  }: { drag: ReturnType<typeof useSheetDrag>; isKeyboardUp: () => boolean; onBegin: () => void },
) {
  let startY: number | undefined
  let dragging = false

  function mayDrag(target: EventTarget | null) {
    if (isDragIgnored(target)) return false
    const scroller = nearestScrollable(target instanceof Element ? target : null, content) ?? content
    // While the keyboard is up, content that can still scroll towards its end keeps the touch,
    // even at its top.
    return scroller.scrollTop <= 0 && !(isKeyboardUp() && canScrollFurther(target, 'up', content))
  }

  function release() {
    startY = undefined
    if (dragging) drag.end()
    dragging = false
  }

  function onStart({ touches, target }: TouchEvent) {
    const [touch] = touches
    if (touches.length > 1) release()
    else if (touch && !drag.isDragging.value && mayDrag(target)) startY = touch.clientY
  }

  function onMove(event: TouchEvent) {
    const [touch] = event.touches
    if (startY === undefined || !touch) return
    const sample = { y: touch.clientY, time: event.timeStamp }
    if (!dragging) {
      // From a start at 100, a move to 108 still waits and 109 starts the drag, but 91 gives up
      // until the next touchstart.
      if (sample.y - startY < -DRAG_SLOP_PX) startY = undefined // the finger scrolls the content
      if (startY === undefined || sample.y - startY <= DRAG_SLOP_PX) return
      dragging = true
      onBegin()
      drag.start(sample)
    }
    if (event.cancelable) event.preventDefault()
    drag.move(sample)
  }

  const listeners = { touchstart: onStart, touchmove: onMove, touchend: release, touchcancel: release }
  for (const [name, listener] of Object.entries(listeners)) {
    // A passive listener couldn't call `preventDefault`, which `onMove` needs to hold back the
    // browser's own scrolling.
    content.addEventListener(name, listener as EventListener, { passive: name !== 'touchmove' })
  }
  return () => {
    for (const [name, listener] of Object.entries(listeners)) {
      content.removeEventListener(name, listener as EventListener)
    }
    release()
  }
}
