import type { Display, Rectangle } from '../runtime.ts'
import { type Area, type Monitor, monitorOf } from './desktop.ts'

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

/**
 * Gives the browser's screens the names that the desktop has for them. On scaled screens the browser counts in points,
 * larger than pixels, but its screens lie to each other as the desktop's do.
 */
export function namedAfter(monitors: readonly Monitor[], screens: readonly Display[]): readonly Display[] {
  if (monitors.length !== screens.length) return screens
  const names = monitors.toSorted((one, other) => one.left - other.left || one.top - other.top).map(({ name }) => name)
  const ordered = screens.toSorted(({ bounds: one }, { bounds: other }) => one.x - other.x || one.y - other.y)
  return screens.map((screen) => ({ ...screen, name: names[ordered.indexOf(screen)] ?? screen.name }))
}

/** Where the upper left corner of an area lies in the browser's points. */
export function cornerInPoints(area: Area, monitors: readonly Monitor[], screens: readonly Display[]) {
  const monitor = monitorOf(area, monitors)
  const screen = screens.find(({ name }) => name === monitor?.name)
  if (!monitor || !screen) return { x: area.left, y: area.top }
  return {
    x: Math.round(screen.bounds.x + (area.left - monitor.left) / monitor.scale),
    y: Math.round(screen.bounds.y + (area.top - monitor.top) / monitor.scale),
  }
}
