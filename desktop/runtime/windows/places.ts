import type { Display, Rectangle } from '../runtime.ts'

type Size = Pick<Rectangle, 'width' | 'height'>

/** The screen that counts when nothing speaks for another one. */
export const mainScreen = (screens: readonly Display[]) => screens.find(({ primary }) => primary) ?? screens[0]

/** A place in the middle of another window, or of a screen. */
export const centredIn = (outer: Rectangle, { width, height }: Size) => ({
  x: Math.round(outer.x + (outer.width - width) / 2),
  y: Math.round(outer.y + (outer.height - height) / 2),
})

/** The middle of an area, for a window that may not be larger than it. */
export function fittedInto(area: Rectangle, { width, height }: Size): Rectangle {
  const size = { width: Math.min(width, area.width), height: Math.min(height, area.height) }
  return { ...size, ...centredIn(area, size) }
}
