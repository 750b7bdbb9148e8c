/*
 * Connects a held pointer to the calculations for boxes. `begin` records the box, the pointer and
 * the frame; each movement is then measured from that start and reported as a new box with its
 * guides. Releasing the pointer clears the guides and ends the hold.
 */
import type { ClipBox } from '../../../../shared/style-packs/pack.ts'
import { useHeldPointer } from '../../../widgets/use-held-pointer.ts'
import { boxGuides, type BoxLimits, dragBox } from './box-drag.ts'
import type { Guides, Handle } from './element-geometry.ts'

export interface BoxEvents {
  change: [box: ClipBox]
  select: []
  interact: [isHeld: boolean]
  guides: [guides: Guides]
}

/** The corners and sides by which a box can be resized. */
export const BOX_HANDLES: readonly Handle[] = [
  { x: -1, y: -1 },
  { x: 0, y: -1 },
  { x: 1, y: -1 },
  { x: 1, y: 0 },
  { x: 1, y: 1 },
  { x: 0, y: 1 },
  { x: -1, y: 1 },
  { x: -1, y: 0 },
]

export function resizeCursor({ x, y }: Handle) {
  if (x === 0) return 'ns-resize'
  if (y === 0) return 'ew-resize'
  // Equal signs mean the upper left or lower right corner, which share a diagonal.
  return x === y ? 'nwse-resize' : 'nesw-resize'
}

interface BoxDragOptions {
  box: () => ClipBox
  limits: BoxLimits
  onChange(box: ClipBox): void
  onGuides(guides: Guides): void
  onHold(isHeld: boolean): void
}

/**
 * The state when the drag began. Movements start from it and not from the last result, so rounding
 * and snapping do not add up.
 */
interface HeldBox {
  handle: Handle | undefined
  box: ClipBox
  from: { x: number; y: number }
  frame: DOMRect
}

/** Moves a box in the frame, which is its parent, or resizes it by a handle. */
export function useBoxDrag({ box, limits, onChange, onGuides, onHold }: BoxDragOptions) {
  const { hold, listeners } = useHeldPointer<HeldBox>(
    ({ handle, box: start, from, frame }, { clientX, clientY }) => {
      const travel = { x: (clientX - from.x) / frame.width, y: (clientY - from.y) / frame.height }
      const next = dragBox(start, handle, travel, limits)
      onChange(next)
      onGuides(boxGuides(next, handle))
    },
    (isHeld) => {
      if (!isHeld) onGuides({})
      onHold(isHeld)
    },
  )

  function begin(event: PointerEvent, handle?: Handle) {
    const element = event.currentTarget as HTMLElement
    const frame = element.closest('[data-frame]')?.getBoundingClientRect()
    // Without a frame, or with one that has no width or height, shares cannot be calculated, so no
    // drag begins.
    if (!frame?.width || !frame.height) return
    event.stopPropagation()
    // The box is copied, so the start keeps its values even if the caller changes its own object
    // during the drag.
    hold(event, element, { handle, box: { ...box() }, from: { x: event.clientX, y: event.clientY }, frame })
  }

  return { begin, listeners }
}
