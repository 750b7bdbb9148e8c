import { clamp } from '../../../../shared/clamp.ts'
import type { ClipBox } from '../../../../shared/style-packs/pack.ts'
import type { Guides, Handle } from './element-geometry.ts'

/** Dragging the clip and the camera on the canvas. All numbers are shares of the frame. */

export interface BoxLimits {
  /** The least length of a side. */
  least: number
  /** The greatest length of a side, for boxes that may reach beyond the frame. Others stay inside. */
  overflow?: number
}

const SNAP_LINES = [0, 0.5, 1]
const SNAP = 0.015
const ON_LINE = 1e-6

const threeDecimals = (value: number) => Math.round(value * 1000) / 1000

interface Span {
  start: number
  end: number
}

const spanOf = (start: number, size: number): Span => ({ start, end: start + size })

const lineNear = (edge: number) => SNAP_LINES.find((line) => Math.abs(line - edge) <= SNAP)

function moved({ start, end }: Span, travel: number, { least, overflow }: BoxLimits): Span {
  const size = end - start
  const [first, last] = overflow === undefined ? [0, 1 - size] : [least - size, 1 - least]
  const at = clamp(start + travel, first, last)
  const shifts = [at, at + size / 2, at + size].flatMap((edge) => {
    const line = lineNear(edge)
    return line === undefined || line === edge ? [] : [line - edge]
  })
  const nearest = shifts.toSorted((a, b) => Math.abs(a) - Math.abs(b))[0] ?? 0
  return spanOf(at + nearest, size)
}

function resized({ start, end }: Span, side: -1 | 0 | 1, travel: number, { least, overflow }: BoxLimits): Span {
  if (side === 0) return { start, end }
  const pulled = (side < 0 ? start : end) + travel
  const edge = lineNear(pulled) ?? pulled
  if (side < 0) {
    const [first, last] = overflow === undefined ? [0, end - least] : [end - overflow, Math.min(end, 1) - least]
    return { start: clamp(edge, first, last), end }
  }
  const [first, last] = overflow === undefined ? [start + least, 1] : [Math.max(start, 0) + least, start + overflow]
  return { start, end: clamp(edge, first, last) }
}

function tidy({ start, end }: Span, least: number): Span {
  const [from, until] = [threeDecimals(start), threeDecimals(end)]
  if (until - from >= least) return { start: from, end: until }
  const last = Math.min(1, from + least)
  return { start: last - least, end: last }
}

function boxOf(across: Span, down: Span, least: number): ClipBox {
  const [x, y] = [tidy(across, least), tidy(down, least)]
  return {
    xPercent: threeDecimals(x.start),
    yPercent: threeDecimals(y.start),
    widthPercent: threeDecimals(x.end - x.start),
    heightPercent: threeDecimals(y.end - y.start),
  }
}

/** The same box, rounded to thousandths of the frame, with no side shorter than `least`. */
export const tidyBox = (box: ClipBox, least: number) =>
  boxOf(spanOf(box.xPercent, box.widthPercent), spanOf(box.yPercent, box.heightPercent), least)

/** Moves the box, or resizes it by a handle. */
export function dragBox(
  box: ClipBox,
  handle: Handle | undefined,
  travel: { x: number; y: number },
  limits: BoxLimits,
): ClipBox {
  const along = (span: Span, side: -1 | 0 | 1 | undefined, distance: number) =>
    side === undefined ? moved(span, distance, limits) : resized(span, side, distance, limits)
  const x = along(spanOf(box.xPercent, box.widthPercent), handle?.x, travel.x)
  const y = along(spanOf(box.yPercent, box.heightPercent), handle?.y, travel.y)
  return boxOf(x, y, limits.least)
}

function lineUnder(start: number, size: number, side: -1 | 0 | 1 | undefined) {
  const edges = { [-1]: [start], 0: [], 1: [start + size] }
  const moving = side === undefined ? [start, start + size / 2, start + size] : edges[side]
  return SNAP_LINES.find((line) => moving.some((edge) => Math.abs(edge - line) <= ON_LINE))
}

/** The lines of the frame with which the dragged sides are aligned. */
export function boxGuides(box: ClipBox, handle: Handle | undefined): Guides {
  const x = lineUnder(box.xPercent, box.widthPercent, handle?.x)
  const y = lineUnder(box.yPercent, box.heightPercent, handle?.y)
  return { ...(x !== undefined && { x }), ...(y !== undefined && { y }) }
}
