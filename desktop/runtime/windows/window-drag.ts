import type { PageMessage } from '../bridge/page-script.ts'
import type { Rectangle } from '../runtime.ts'

export type DragMessage = PageMessage & { kind: 'drag' }

export interface WindowDragOptions {
  bounds(): Rectangle
  setBounds(bounds: Rectangle): Promise<void>
  /** Lets the desktop continue the drag; false where it can't. */
  handOver(edges: DragMessage['edges']): boolean
  minWidth: number
  minHeight: number
}

/** Shorter movements count as a click. */
const DRAG_PIXELS = 4

/** Where one axis of a window begins and how long it is, after an edge (or, with none, the whole) was pulled. */
function pull(start: number, length: number, distance: number, edge: -1 | 0 | 1, shortest: number) {
  if (edge === 0) return { start: start + distance, length }
  if (edge === 1) return { start, length: Math.max(shortest, length + distance) }
  const left = Math.max(shortest, length - distance)
  return { start: start + length - left, length: left }
}

/** Moves and resizes a window that lacks the system's frame, as its user pulls on it inside the page. */
export function createWindowDrag({ bounds, setBounds, handOver, minWidth, minHeight }: WindowDragOptions) {
  /** The window's place when the drag began. Undefined without a drag, or when the desktop has taken it over. */
  let begun: Rectangle | undefined
  let isPulled = false
  let wanted: Rectangle | undefined
  let isMoving = false

  /**
   * Moves the window to the pointer's latest place. The pointer is faster than the window, so places in between are
   * skipped.
   */
  async function follow() {
    if (isMoving) return
    isMoving = true
    while (wanted) {
      const next = wanted
      wanted = undefined
      await setBounds(next).catch(() => {})
    }
    isMoving = false
  }

  return ({ phase, x, y, edges }: DragMessage) => {
    if (phase === 'begin') {
      begun = bounds()
      isPulled = false
    }
    if (!begun || (!isPulled && Math.hypot(x, y) < DRAG_PIXELS)) return
    if (!isPulled && handOver(edges)) {
      begun = undefined
      return
    }
    isPulled = true
    const [horizontal, vertical] = edges
    const isMove = horizontal === 0 && vertical === 0
    const across = horizontal === 0 && !isMove ? 0 : x
    const down = vertical === 0 && !isMove ? 0 : y
    const row = pull(begun.x, begun.width, across, horizontal, minWidth)
    const column = pull(begun.y, begun.height, down, vertical, minHeight)
    wanted = { x: row.start, y: column.start, width: row.length, height: column.length }
    void follow()
  }
}
