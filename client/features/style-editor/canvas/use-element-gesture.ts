/*
 * Turns pointer drags and arrow keys into field changes of one element, which the caller stores.
 * `begin` freezes the element, its box and the starting point in a `Begun`; while the pointer is
 * held, `follow` compares the event with that start and asks the geometry functions for new
 * fields. `nudge` needs no held pointer and moves the current element once per key event. Both
 * paths end in `change`, which calls `onChange` once for each field.
 */
import type { PackElement } from '../../../../shared/style-packs/pack.ts'
import type { FrameSize } from '../../../../shared/style-packs/timing.ts'
import { useHeldPointer } from '../../../widgets/use-held-pointer.ts'
import {
  type ElementBox,
  type Guides,
  type Handle,
  moveElement,
  type Point,
  rotateElement,
  scaleElement,
  stretchElement,
} from './element-geometry.ts'

/** What the pointer does with the element: move it, rotate it, resize it by its corner, or drag one of its sides. */
export type Gesture = 'move' | 'rotate' | 'resize' | Handle

interface GestureOptions {
  element: () => PackElement
  box: () => ElementBox
  frame: () => FrameSize
  onChange(path: string, value: unknown): void
  onGuides(guides: Guides): void
  onHold(isHeld: boolean): void
}

interface Begun {
  gesture: Gesture
  element: PackElement
  box: ElementBox
  from: Point
  /** The position of the frame's corner in the window. */
  origin: Point
}

const NUDGE_PX = 1
const FAST_NUDGE_PX = 10
const ARROWS: Readonly<Record<string, Point>> = {
  ArrowLeft: { x: -1, y: 0 },
  ArrowRight: { x: 1, y: 0 },
  ArrowUp: { x: 0, y: -1 },
  ArrowDown: { x: 0, y: 1 },
}

export function useElementGesture({ element, box, frame, onChange, onGuides, onHold }: GestureOptions) {
  const change = (fields: object) => {
    for (const [path, value] of Object.entries(fields)) onChange(path, value)
  }

  function follow({ gesture, element: start, box: startBox, from, origin }: Begun, event: PointerEvent) {
    const to = { x: event.clientX - origin.x, y: event.clientY - origin.y }
    // Measured from the start of the gesture, so it must be applied to the frozen copy. If the
    // pointer goes from 100 to 130 and then to 150, the travel is 30 and then 50; adding both to
    // the live element would move it by 80.
    const travel = { x: to.x - from.x, y: to.y - from.y }
    if (gesture === 'move') {
      const { guides, ...place } = moveElement(start, startBox, frame(), travel, !event.altKey)
      change(place)
      onGuides(guides)
    } else if (gesture === 'rotate') change({ rotationDeg: rotateElement(startBox, from, to, event.shiftKey) })
    else if (gesture === 'resize') change(scaleElement(start, startBox, frame(), from, to))
    else change(stretchElement(start, startBox, frame(), gesture, travel))
  }
  const { hold, listeners } = useHeldPointer<Begun>(follow, (isHeld) => {
    // `follow` no longer runs after the release, so the last guides would stay visible.
    if (!isHeld) onGuides({})
    onHold(isHeld)
  })

  return {
    listeners,
    /** `surface` is an element in the frame that gets the pointer's events. */
    begin(event: PointerEvent, gesture: Gesture, surface: HTMLElement) {
      // Without a `data-frame` ancestor the origin is 0, 0, and points stay relative to the
      // window.
      const { left: x = 0, top: y = 0 } = surface.closest('[data-frame]')?.getBoundingClientRect() ?? {}
      hold(event, surface, {
        gesture,
        element: JSON.parse(JSON.stringify(element())) as PackElement,
        box: { ...box() },
        from: { x: event.clientX - x, y: event.clientY - y },
        origin: { x, y },
      })
    },
    nudge(event: KeyboardEvent) {
      const direction = ARROWS[event.key]
      if (!direction) return
      event.preventDefault()
      const px = event.shiftKey ? FAST_NUDGE_PX : NUDGE_PX
      const travel = { x: direction.x * px, y: direction.y * px }
      const { guides: _none, ...place } = moveElement(element(), box(), frame(), travel, false)
      change(place)
    },
  }
}
