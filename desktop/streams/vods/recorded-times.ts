import type { VodSegment } from '../../../shared/records/vod.ts'
import { inOrder } from '../../../shared/vod-timeline.ts'

function timed(segment: VodSegment, next: VodSegment | undefined): VodSegment {
  const { lastPictureMs, durationSec, pauses = [] } = segment
  if (lastPictureMs === undefined || durationSec === undefined) return segment
  const endedMs = next?.lastPictureMs === lastPictureMs ? next.t0Ms : lastPictureMs
  const pausedMs = pauses.reduce((sum, { fromMs, untilMs }) => sum + Math.min(untilMs, lastPictureMs) - fromMs, 0)
  return { ...segment, endedMs, t0Ms: Math.round(endedMs - durationSec * 1000 - pausedMs) }
}

/**
 * Corrects when each file was recorded. OBS tells that a file begins up to some seconds before or after its first
 * picture. Only the recording's last picture has a certain time, and the lengths of its files lead back from there.
 */
export function withTrueTimes(segments: readonly VodSegment[]): VodSegment[] {
  const lastFirst: VodSegment[] = []
  for (const segment of inOrder(segments).toReversed()) lastFirst.push(timed(segment, lastFirst.at(-1)))
  return lastFirst.toReversed()
}
