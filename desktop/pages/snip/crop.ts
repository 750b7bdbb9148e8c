/*
 * Keeps one chosen rectangle over a picture, in the picture's own pixels, and draws it as
 * percentages so that it fits at any display size. A press on the picture makes dragFrom decide
 * between a new, moved or resized area; each pointer move then goes through pointOf and choose,
 * which updates the selection and tells the caller.
 */
import { clamp } from '../../../shared/clamp.ts'

interface Point {
  x: number
  y: number
}
/** In pixels of the picture. */
export interface CropArea extends Point {
  width: number
  height: number
}

/** After a smaller drag, the player has only clicked. */
const LEAST_SIDE = 8

const percent = (part: number, whole: number) => `${(part / whole) * 100}%`

/**
 * The points may come in any order: (50, 40) and (10, 90) give x 10, y 40, width 40 and height 50.
 */
const boxOf = (one: Point, other: Point): CropArea => ({
  x: Math.min(one.x, other.x),
  y: Math.min(one.y, other.y),
  width: Math.abs(one.x - other.x),
  height: Math.abs(one.y - other.y),
})

/** Lets the player choose a part of a picture by dragging over it, moving the chosen part, or dragging its corners. */
export function createCrop(
  picture: HTMLElement,
  selection: HTMLElement,
  { size, onChange }: { size: () => { width: number; height: number }; onChange: (area: CropArea | undefined) => void },
) {
  let area: CropArea | undefined

  // Scales from displayed to full size: 480 pixels into a picture shown 960 wide but really 1920
  // wide is x 960.
  function pointOf({ clientX, clientY }: PointerEvent): Point {
    const { left, top, width, height } = picture.getBoundingClientRect()
    const { width: fullWidth, height: fullHeight } = size()
    return {
      x: Math.round(clamp((clientX - left) / width) * fullWidth),
      y: Math.round(clamp((clientY - top) / height) * fullHeight),
    }
  }

  function choose(next: CropArea | undefined) {
    area = next
    selection.hidden = !next
    if (next) {
      const { width, height } = size()
      Object.assign(selection.style, {
        left: percent(next.x, width),
        top: percent(next.y, height),
        width: percent(next.width, width),
        height: percent(next.height, height),
      })
    }
    onChange(next)
  }

  /** Returns a function that computes the chosen part during a drag: a new one, or the old one moved or resized. */
  function dragFrom(event: PointerEvent): (point: Point) => CropArea {
    const start = pointOf(event)
    // Moves are computed from the area at the press, not from the last step, so rounding doesn't
    // add up.
    const before = area
    const target = event.target as HTMLElement
    const corner = target.dataset['corner']
    if (before && corner) {
      // The corner across from the dragged one stays put; dragging past it flips the box.
      const opposite = {
        x: corner.includes('left') ? before.x + before.width : before.x,
        y: corner.includes('top') ? before.y + before.height : before.y,
      }
      return (point) => boxOf(opposite, point)
    }
    if (before && target === selection) {
      const { width, height } = size()
      return ({ x, y }) => ({
        ...before,
        x: clamp(before.x + x - start.x, 0, width - before.width),
        y: clamp(before.y + y - start.y, 0, height - before.height),
      })
    }
    return (point) => boxOf(start, point)
  }

  picture.addEventListener('pointerdown', (event) => {
    if (event.button !== 0) return
    const areaAt = dragFrom(event)
    const drag = new AbortController()
    const follow = (moved: PointerEvent) => choose(areaAt(pointOf(moved)))
    const end = () => {
      // Removes all three listeners of this drag at once.
      drag.abort()
      if (area && (area.width < LEAST_SIDE || area.height < LEAST_SIDE)) choose(undefined)
    }
    // Keeps the drag's events coming when the pointer leaves the picture.
    picture.setPointerCapture(event.pointerId)
    picture.addEventListener('pointermove', follow, { signal: drag.signal })
    picture.addEventListener('pointerup', end, { signal: drag.signal })
    picture.addEventListener('pointercancel', end, { signal: drag.signal })
  })

  return {
    // A getter, because each change replaces the area.
    get area() {
      return area
    },
  }
}
