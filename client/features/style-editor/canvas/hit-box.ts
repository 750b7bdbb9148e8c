import type { ElementBox } from './element-geometry.ts'

/** What is drawn smaller could hardly be hit. */
const LEAST_PX = 28

/** The element's box, about its middle at least as large as a pointer needs. */
export function hitBoxStyle({ left, top, width, height, rotationDeg }: ElementBox) {
  const [wide, high] = [Math.max(width, LEAST_PX), Math.max(height, LEAST_PX)]
  return {
    left: `${left + (width - wide) / 2}px`,
    top: `${top + (height - high) / 2}px`,
    width: `${wide}px`,
    height: `${high}px`,
    // Turned, the handles would lie below whatever is in front of the element.
    rotate: rotationDeg === 0 ? 'none' : `${rotationDeg}deg`,
  }
}
