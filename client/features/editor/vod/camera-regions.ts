import type { FrameRegion, RegionSpan } from '../../../../shared/records/vod.ts'
import { compactRegions } from '../../../../shared/vod-timeline.ts'
import { clampToBounds } from '../timeline/span.ts'

/**
 * Moves the camera for the whole time range that contains this time. The first range also covers the time before it.
 */
export function setRegionAt(
  spans: readonly RegionSpan[] | undefined,
  atSec: number,
  region: FrameRegion | null,
): RegionSpan[] {
  if (!spans || spans.length === 0) return [{ offsetMs: 0, region }]
  const place = Math.max(
    0,
    spans.findLastIndex(({ offsetMs }) => offsetMs <= atSec * 1000),
  )
  return compactRegions(spans.map((span, index) => (index === place ? { ...span, region } : span)))
}

const MIN_SIDE = 0.05

export type RegionGrip = 'move' | 'nw' | 'ne' | 'sw' | 'se'

/** Resizes along one axis: one edge follows the pointer, the other one stays. */
function dragSide([from, length]: [number, number], by: number, edge: 'near' | 'far'): [number, number] {
  if (edge === 'far') return [from, clampToBounds(length + by, { min: MIN_SIDE, max: 1 - from })]
  const end = from + length
  const start = clampToBounds(from + by, { min: 0, max: end - MIN_SIDE })
  return [start, end - start]
}

/** Moves or resizes a region by shares of the picture. The region never leaves the picture. */
export function dragRegion(grip: RegionGrip, { x, y, w, h }: FrameRegion, right: number, down: number): FrameRegion {
  if (grip === 'move')
    return {
      x: clampToBounds(x + right, { min: 0, max: 1 - w }),
      y: clampToBounds(y + down, { min: 0, max: 1 - h }),
      w,
      h,
    }
  const [nextX, nextW] = dragSide([x, w], right, grip.endsWith('w') ? 'near' : 'far')
  const [nextY, nextH] = dragSide([y, h], down, grip.startsWith('n') ? 'near' : 'far')
  return { x: nextX, y: nextY, w: nextW, h: nextH }
}

const round = (share: number) => Math.round(share * 10_000) / 10_000
export const roundRegion = ({ x, y, w, h }: FrameRegion): FrameRegion => ({
  x: round(x),
  y: round(y),
  w: round(w),
  h: round(h),
})
