import type { FrameRegion, RegionSpan } from '../../../../shared/records/vod.ts'
import { compactRegions } from '../../../../shared/vod-timeline.ts'

/** Moves the camera in the whole stretch to which a time belongs. The first stretch also covers what is before it. */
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
