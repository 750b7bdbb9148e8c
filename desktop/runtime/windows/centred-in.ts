import type { Rectangle } from '../runtime.ts'

/** A place in the middle of another window, or of a screen. */
export const centredIn = (outer: Rectangle, { width, height }: { width: number; height: number }) => ({
  x: Math.round(outer.x + (outer.width - width) / 2),
  y: Math.round(outer.y + (outer.height - height) / 2),
})
