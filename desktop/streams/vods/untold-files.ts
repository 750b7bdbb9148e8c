import { dirname, parse } from 'node:path'
import { defined } from '../../../shared/defined.ts'
import type { FoundRecording, VodRecord, VodSegment } from '../../../shared/records/vod.ts'
import { inOrder } from '../../../shared/vod-timeline.ts'
import { containerOf } from './ready-segment.ts'
import { describeRecording, videosIn } from './recording-folder.ts'

/** The longest pause between two files of one recording. */
const SPLIT_GAP_MS = 2000

const stemOf = ({ path }: FoundRecording) => parse(path).name

/** Until when a recording may have gone on after the last file that is known of it. */
const lastEndMs = ({ interrupted, streamEndedMs }: VodRecord, { endedMs }: VodSegment) =>
  interrupted || endedMs === null ? Infinity : Math.max(endedMs, streamEndedMs ?? 0)

/** The files that follow each other without a gap, from one on until a time. */
function filesAfter(first: FoundRecording, others: readonly FoundRecording[], untilMs: number) {
  const found: FoundRecording[] = []
  let last = first
  for (const file of others.toSorted((a, b) => a.createdMs - b.createdMs)) {
    if (untilMs - last.modifiedMs <= SPLIT_GAP_MS) break
    const follows = file.createdMs > last.createdMs && Math.abs(file.createdMs - last.modifiedMs) <= SPLIT_GAP_MS
    if (!follows || stemOf(file) === stemOf(last)) continue // the program may copy a file that it has closed
    found.push(file)
    last = file
  }
  return found
}

/** The file that was closed when another one began. A copy that the program made of it was finished later. */
function fileBefore({ createdMs }: FoundRecording, others: readonly FoundRecording[]) {
  const gapMs = ({ modifiedMs }: FoundRecording) => Math.abs(modifiedMs - createdMs)
  const [nearest] = others.filter((file) => file.createdMs < createdMs).toSorted((a, b) => gapMs(a) - gapMs(b))
  return nearest && gapMs(nearest) <= SPLIT_GAP_MS ? nearest : undefined
}

/** The files that lead up to one without a gap, back to a time. */
export function filesBefore(last: FoundRecording, others: readonly FoundRecording[], sinceMs = -Infinity) {
  const found: FoundRecording[] = []
  for (let file = fileBefore(last, others); file; file = fileBefore(file, others)) {
    if ((found.at(-1) ?? last).createdMs - sinceMs <= SPLIT_GAP_MS) break
    found.push(file)
  }
  return found
}

const segmentOf = ({ path, createdMs, modifiedMs, sizeBytes }: FoundRecording): VodSegment => ({
  path,
  t0Ms: createdMs,
  endedMs: modifiedMs,
  container: containerOf(path),
  sizeBytes,
})

async function othersBeside(path: string, isKnown: (path: string) => boolean) {
  const paths = (await videosIn(dirname(path))).filter((each) => each !== path && !isKnown(each))
  return (await Promise.all(paths.map(describeRecording))).filter((file) => file !== undefined)
}

/** Finds the files that OBS had closed before anybody listened, by the first one that it has named. */
export async function findEarlierFiles(
  named: string,
  recordedSinceMs: number,
  isKnown: (path: string) => boolean,
): Promise<VodSegment[]> {
  const first = await describeRecording(named)
  return first ? filesBefore(first, await othersBeside(named, isKnown), recordedSinceMs).map(segmentOf) : []
}

/**
 * Finds the further files of a recording that OBS hasn't reported: versions before 30.2 report only the first, and the
 * connection may have been lost. The files' times tell which belong together, as long as they haven't been converted.
 */
export async function findUntoldFiles(vod: VodRecord, isKnown: (path: string) => boolean): Promise<VodSegment[]> {
  const segments = inOrder(vod.segments)
  const untold: VodSegment[] = []
  for (const [place, segment] of segments.entries()) {
    const told = segment.durationSec === undefined ? await describeRecording(segment.path) : undefined
    const untilMs = segments[place + 1]?.t0Ms ?? lastEndMs(vod, segment)
    if (!told || untilMs - told.modifiedMs <= SPLIT_GAP_MS) continue
    const { lastPictureMs, pauses } = segment
    for (const file of filesAfter(told, await othersBeside(told.path, isKnown), untilMs))
      untold.push(defined({ ...segmentOf(file), lastPictureMs, pauses }))
  }
  return untold
}
