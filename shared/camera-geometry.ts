import type { FrameRegion } from './records/vod.ts'

/** Where a camera sits in the scene of a streaming program. Rectangles are in pixels, regions in shares of the frame. */

export type Rectangle = FrameRegion

/** Sides to which an item is aligned, as bits; no bit on an axis means centred. */
const LEFT = 1
const RIGHT = 2
const TOP = 4
const BOTTOM = 8

const MIN_CAMERA_SHARE = 0.004
const MAX_CAMERA_SHARE = 0.6
const MIN_SIDE = 0.02
/** Rounded shares may add up to a little more than the whole. */
const WHOLE = 1.0001

export interface SceneItem {
  sourceWidth?: number
  sourceHeight?: number
  cropLeft?: number
  cropRight?: number
  cropTop?: number
  cropBottom?: number
  /** Negative scales mirror. */
  scaleX?: number
  scaleY?: number
}

const finiteOr = (value: unknown, otherwise = 0) => (Number.isFinite(value) ? (value as number) : otherwise)

export const horizontalOffset = (alignment: number, width: number) => anchorOffset(alignment, LEFT, RIGHT, width)
export const verticalOffset = (alignment: number, height: number) => anchorOffset(alignment, TOP, BOTTOM, height)

/** How far an item's anchor lies from its near edge, on one axis. */
function anchorOffset(alignment: number, near: number, far: number, size: number) {
  if (alignment & near) return 0
  return alignment & far ? size : size / 2
}

/** A mirrored item is anchored at the opposite sides. */
export function flipAlignment(alignment: number, axis: 'horizontal' | 'vertical'): number {
  const [near, far] = axis === 'horizontal' ? [LEFT, RIGHT] : [TOP, BOTTOM]
  return (alignment & ~(near | far)) | (alignment & near ? far : 0) | (alignment & far ? near : 0)
}

export const itemTopLeft = (position: { x: number; y: number }, alignment: number, size: { w: number; h: number }) => ({
  x: position.x - horizontalOffset(alignment, size.w),
  y: position.y - verticalOffset(alignment, size.h),
})

export function intersectRect(a: Rectangle, b: Rectangle): Rectangle | undefined {
  const [x, y] = [Math.max(a.x, b.x), Math.max(a.y, b.y)]
  const [w, h] = [Math.min(a.x + a.w, b.x + b.w) - x, Math.min(a.y + a.h, b.y + b.h) - y]
  return w > 0 && h > 0 ? { x, y, w, h } : undefined
}

/** Maps a rectangle in an item's own pixels into the scene, where the item fills `box`. */
export function mapSourceRect(rect: Rectangle, box: Rectangle, item: SceneItem): Rectangle | undefined {
  const [cropLeft, cropTop] = [finiteOr(item.cropLeft), finiteOr(item.cropTop)]
  const visibleWidth = finiteOr(item.sourceWidth) - cropLeft - finiteOr(item.cropRight)
  const visibleHeight = finiteOr(item.sourceHeight) - cropTop - finiteOr(item.cropBottom)
  if (visibleWidth <= 0 || visibleHeight <= 0) return undefined
  const [scaleX, scaleY] = [box.w / visibleWidth, box.h / visibleHeight]
  const [w, h] = [rect.w * scaleX, rect.h * scaleY]
  const [fromLeft, fromTop] = [(rect.x - cropLeft) * scaleX, (rect.y - cropTop) * scaleY]
  const x = finiteOr(item.scaleX, 1) < 0 ? box.x + box.w - fromLeft - w : box.x + fromLeft
  const y = finiteOr(item.scaleY, 1) < 0 ? box.y + box.h - fromTop - h : box.y + fromTop
  return intersectRect({ x, y, w, h }, box)
}

const fourDecimals = (value: number) => Math.round(value * 10_000) / 10_000

/** Nothing for what is too small to be a camera, or fills most of the picture. */
export function normaliseRegion(rect: Rectangle, canvas: { width: number; height: number }): FrameRegion | undefined {
  const { width, height } = canvas
  if (!(width > 0 && height > 0)) return undefined
  const seen = intersectRect(rect, { x: 0, y: 0, w: width, h: height })
  const share = seen ? (seen.w * seen.h) / (width * height) : 0
  if (!seen || share < MIN_CAMERA_SHARE || share > MAX_CAMERA_SHARE) return undefined
  return {
    x: fourDecimals(seen.x / width),
    y: fourDecimals(seen.y / height),
    w: fourDecimals(seen.w / width),
    h: fourDecimals(seen.h / height),
  }
}

export function isValidRegion(region: unknown): region is FrameRegion {
  if (typeof region !== 'object' || region === null) return false
  const { x, y, w, h } = region as Partial<FrameRegion>
  const [left, top, width, height] = [x, y, w, h].map((value) => finiteOr(value, Number.NaN)) as [
    number,
    number,
    number,
    number,
  ]
  return (
    left >= 0 && top >= 0 && width >= MIN_SIDE && height >= MIN_SIDE && left + width <= WHOLE && top + height <= WHOLE
  )
}
