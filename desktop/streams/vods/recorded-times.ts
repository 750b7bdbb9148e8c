import type { RecordingPause, VodSegment } from '../../../shared/records/vod.ts'
import { inOrder, vodOffsetToWallMs } from '../../../shared/vod-timeline.ts'
import { MAX_ENCODING_MS } from '../obs/recording-log.ts'

/** When a file began that ended at a time, with the pauses on the way. */
const startBefore = (endedMs: number, lengthMs: number, pauses: readonly RecordingPause[]) =>
  pauses.toReversed().reduce((startMs, pause) => {
    const untilMs = Math.min(pause.untilMs, endedMs)
    return pause.fromMs < endedMs && untilMs > startMs ? startMs - (untilMs - pause.fromMs) : startMs
  }, endedMs - lengthMs)

function timed(segment: VodSegment, next: VodSegment | undefined): VodSegment {
  const { lastPictureMs, durationSec, pauses = [] } = segment
  if (lastPictureMs === undefined || durationSec === undefined) return segment
  const endedMs = next?.lastPictureMs === lastPictureMs ? next.t0Ms : lastPictureMs
  return { ...segment, endedMs, t0Ms: Math.round(startBefore(endedMs, durationSec * 1000, pauses)) }
}

const wallEndMs = (segment: VodSegment) => vodOffsetToWallMs([segment], (segment.durationSec ?? 0) * 1000) ?? Infinity

/** Where nobody saw the last picture, a file begins at the end of the one that it continues. */
function joined(segment: VodSegment, before: VodSegment | undefined): VodSegment {
  if (before?.durationSec === undefined || (before.lastPictureMs ?? segment.lastPictureMs) !== undefined) return segment
  const t0Ms = Math.round(wallEndMs(before))
  return Math.abs(segment.t0Ms - t0Ms) <= MAX_ENCODING_MS ? { ...segment, t0Ms } : segment
}

/** Older versions of OBS report one file, which then has the pauses of all. */
function withOwnPauses(segment: VodSegment): VodSegment {
  if (!segment.pauses || segment.durationSec === undefined) return segment
  const sinceStart = { ...segment, pauses: segment.pauses.filter(({ untilMs }) => untilMs > segment.t0Ms) }
  const endedMs = wallEndMs(sinceStart)
  return { ...segment, pauses: sinceStart.pauses.filter(({ fromMs }) => fromMs < endedMs) }
}

/**
 * Corrects when each file was recorded. OBS tells that a file begins up to some seconds before or after its first
 * picture. Only the recording's last picture has a certain time, and the lengths of its files lead back from there.
 */
export function withTrueTimes(segments: readonly VodSegment[]): VodSegment[] {
  const lastFirst: VodSegment[] = []
  for (const segment of inOrder(segments).toReversed()) lastFirst.push(timed(segment, lastFirst.at(-1)))
  const firstFirst: VodSegment[] = []
  for (const segment of lastFirst.toReversed()) firstFirst.push(withOwnPauses(joined(segment, firstFirst.at(-1))))
  return firstFirst
}
