/*
 * Converts between the wall clock and offsets on a recording, and turns timed samples into spans
 * of camera places and games. `endToEnd` is the base of the conversions: it sorts the files and
 * gives each its length and offset. Samples pass through `wallMsToVodOffset` and are compacted
 * into spans, each of which lasts until the next begins. The lookups at the end rely on spans in
 * ascending order. Offsets and clock times are milliseconds, while ranges and `atSec` are seconds
 * on the recording.
 */
import type { FrameRegion, GameSpan, RegionSpan, VodRecord, VodSegment } from './records/vod.ts'

/** Times on a stream recording, whose files are laid end to end although the stream may have paused between them. */

type Segments = readonly VodSegment[]

interface Range {
  startSec: number
  endSec: number
}

/** How much a file holds at a time on the wall clock, as if it went on for ever. */
const recordedMs = ({ t0Ms, pauses = [] }: Pick<VodSegment, 't0Ms' | 'pauses'>, wallMs: number) =>
  pauses.reduce(
    (recorded, { fromMs, untilMs }) => recorded - Math.max(0, Math.min(untilMs, wallMs) - fromMs),
    wallMs - t0Ms,
  )

/**
 * A stated duration wins over the clock. Without one, the time from start to end counts, less the
 * pauses: 60 seconds with 20 paused give 40,000. A file with neither duration nor end counts as 0.
 */
function lengthMs(segment: VodSegment): number {
  const { durationSec, endedMs } = segment
  if (durationSec !== undefined && durationSec >= 0) return Math.round(durationSec * 1000)
  return endedMs === null ? 0 : Math.max(0, recordedMs(segment, endedMs))
}

/** As they were recorded. */
export const inOrder = (segments: Segments) => segments.toSorted((a, b) => a.t0Ms - b.t0Ms)

function endToEnd(segments: Segments) {
  let offsetMs = 0
  return inOrder(segments).map((segment) => {
    // Takes the offset before this file's length is added: files of 60 and 30 seconds get 0 and
    // 60,000.
    const placed = { ...segment, lengthMs: lengthMs(segment), offsetMs }
    offsetMs += placed.lengthMs
    return placed
  })
}

/** The files in order, with the seconds of the recording that each one holds. */
export const vodFiles = (segments: Segments) =>
  endToEnd(segments).map(({ path, offsetMs, lengthMs: length }) => ({
    path,
    fromSec: offsetMs / 1000,
    untilSec: (offsetMs + length) / 1000,
  }))

export const vodDurationSec = (segments: Segments) =>
  segments.reduce((total, segment) => total + lengthMs(segment), 0) / 1000

export function vodOffsetToWallMs(segments: Segments, offsetMs: number): number | undefined {
  const placed = endToEnd(segments)
  // An offset on the border of two files belongs to the later one. One below 0 falls back to the
  // first file and is raised to its start; one past the end runs on beyond the last file.
  const segment = placed.findLast((each) => each.offsetMs <= offsetMs) ?? placed[0]
  if (!segment) return undefined
  let wallMs = segment.t0Ms + Math.max(0, offsetMs - segment.offsetMs)
  // Each pause moves the time on before the next is compared, so pauses must be in order. An
  // offset exactly where a pause begins maps to the time before it.
  for (const { fromMs, untilMs } of segment.pauses ?? []) if (fromMs < wallMs) wallMs += untilMs - fromMs
  return wallMs
}

/** A time between two files, or in a pause, counts as the moment that follows; after the last file there is none. */
export function wallMsToVodOffset(segments: Segments, wallMs: number): number | undefined {
  // Before a file starts, its recorded time is negative, so a time in a gap finds the next file
  // and is raised to 0 below. In a pause the recorded time stands still, which gives the offset
  // where recording resumes.
  const segment = endToEnd(segments).find((each) => recordedMs(each, wallMs) <= each.lengthMs)
  return segment && segment.offsetMs + Math.max(0, recordedMs(segment, wallMs))
}

/** Only times that were recorded. */
export function wallMsToVodOffsetStrict(segments: Segments, wallMs: number): number | undefined {
  // The check of the start rules out gaps, which the looser search would give to the next file.
  const segment = endToEnd(segments).find((each) => each.t0Ms <= wallMs && recordedMs(each, wallMs) <= each.lengthMs)
  // The exact start and end of a pause still count as recorded.
  const isPaused = segment?.pauses?.some(({ fromMs, untilMs }) => fromMs < wallMs && wallMs < untilMs)
  return segment && !isPaused ? segment.offsetMs + recordedMs(segment, wallMs) : undefined
}

/** Puts entries in order and drops those that repeat the one before; of equal times the later entry counts. */
function compact<Entry extends { offsetMs: number }>(
  entries: readonly Entry[],
  same: (a: Entry, b: Entry) => boolean,
): Entry[] {
  const kept: Entry[] = []
  // The sort is stable, so entries of equal time keep the order in which they were given, and the
  // later one can replace the earlier.
  for (const entry of entries.toSorted((a, b) => a.offsetMs - b.offsetMs)) {
    const last = kept.at(-1)
    if (last && same(last, entry)) continue
    if (last?.offsetMs === entry.offsetMs) kept.pop()
    kept.push(entry)
  }
  return kept
}

/**
 * Null and undefined both mean no camera. Numbers must match exactly, without tolerance.
 */
export const sameRegion = (a: FrameRegion | null | undefined, b: FrameRegion | null | undefined): boolean =>
  a && b ? a.x === b.x && a.y === b.y && a.w === b.w && a.h === b.h : !a && !b

export const compactRegions = (spans: readonly RegionSpan[]) => compact(spans, (a, b) => sameRegion(a.region, b.region))
const compactGames = (spans: readonly GameSpan[]) => compact(spans, (a, b) => a.name === b.name)

const onTimeline = <Sample extends { atMs: number }, Entry>(
  segments: Segments,
  samples: readonly Sample[],
  entryOf: (sample: Sample, offsetMs: number) => Entry,
): Entry[] =>
  samples.flatMap((sample) => {
    // A sample taken in a gap or pause moves to where recording goes on; one taken after the last
    // file is dropped.
    const offsetMs = wallMsToVodOffset(segments, sample.atMs)
    return offsetMs === undefined ? [] : [entryOf(sample, Math.round(offsetMs))]
  })

export const regionTimeline = (
  segments: Segments,
  samples: readonly { atMs: number; region: FrameRegion | null }[],
): RegionSpan[] => compactRegions(onTimeline(segments, samples, ({ region }, offsetMs) => ({ offsetMs, region })))

interface GameSample {
  atMs: number
  gameName: string
}

export const gameSpans = (segments: Segments, samples: readonly GameSample[]): GameSpan[] =>
  compactGames(onTimeline(segments, samples, ({ gameName: name }, offsetMs) => ({ offsetMs, name })))

/** Like `gameSpans`; what was played first counts from the very start. */
export function gameSpansFromStart(segments: Segments, samples: readonly GameSample[]): GameSpan[] {
  const changes: GameSample[] = []
  // Reduces the samples to changes of game while still on the clock. Samples without a name are
  // passed over and don't end the game before them.
  for (const sample of samples.toSorted((a, b) => a.atMs - b.atMs))
    if (sample.gameName && sample.gameName !== changes.at(-1)?.gameName) changes.push(sample)
  const spans = onTimeline(segments, changes, ({ gameName: name }, offsetMs) => ({ offsetMs, name }))
  // Only the first span moves: games first seen at 5,000 and 60,000 give spans from 0 and 60,000.
  return compactGames(spans.map((span, index) => (index === 0 ? { ...span, offsetMs: 0 } : span)))
}

/** Recordings of earlier versions name their games without telling when each was played; their moments can tell. */
function gamesOfMoments({ moments, gameNames }: VodRecord): GameSpan[] {
  const played = moments.toSorted((a, b) => a.offsetMs - b.offsetMs).filter(({ owGameId }) => owGameId)
  // A set keeps the order of first appearance, so the ids stand in the order in which the games
  // were first played.
  const gameIds = [...new Set(played.map(({ owGameId }) => owGameId))]
  // Ids and names are paired by position alone, which needs as many of one as of the other.
  if (gameIds.length < 2 || gameIds.length !== gameNames.length) return []
  const spans = played.map(({ owGameId, offsetMs }) => ({ offsetMs, name: gameNames[gameIds.indexOf(owGameId)] ?? '' }))
  return compactGames(spans.map((span, index) => (index === 0 ? { ...span, offsetMs: 0 } : span)))
}

/** What was played when. */
export function vodGameSpans(vod: VodRecord): GameSpan[] {
  // Recorded spans come first, then a single name for the whole recording, then what the moments
  // tell. The result is empty if none of these helps.
  if (vod.games && vod.games.length > 0) return compactGames(vod.games)
  const [name, ...others] = vod.gameNames
  return name && others.length === 0 ? [{ offsetMs: 0, name }] : gamesOfMoments(vod)
}

/**
 * A time before the first span gets the first one, so only an empty list gives nothing.
 */
const spanAt = <Span extends { offsetMs: number }>(spans: readonly Span[], atSec: number): Span | undefined =>
  spans.findLast(({ offsetMs }) => offsetMs <= atSec * 1000) ?? spans[0]

/** The span that covers most of the ranges, counted by key. */
function dominantSpan<Span extends { offsetMs: number }>(
  spans: readonly Span[],
  ranges: readonly Range[],
  keyOf: (span: Span) => string,
): Span | undefined {
  // Adds up by key, so a game that was played twice counts with both stretches; the first span met
  // stands for its key.
  const covered = new Map<string, { span: Span; seconds: number }>()
  for (const { startSec, endSec } of ranges)
    for (const [index, span] of spans.entries()) {
      const next = spans[index + 1]
      // The last span has no end of its own.
      const until = next ? next.offsetMs / 1000 : Infinity
      // The overlap of range and span, 0 or less if they don't meet: a range of 20 to 30 and a
      // span of 25 to 40 share 5 seconds.
      const seconds = Math.min(endSec, until) - Math.max(startSec, span.offsetMs / 1000)
      if (seconds <= 0) continue
      const total = covered.get(keyOf(span)) ?? { span, seconds: 0 }
      covered.set(keyOf(span), { ...total, seconds: total.seconds + seconds })
    }
  let best: { span: Span; seconds: number } | undefined
  // Only a greater total replaces the best, so a tie goes to the key met first.
  for (const total of covered.values()) if (!best || total.seconds > best.seconds) best = total
  return best?.span
}

/**
 * If no range covers anything, because there are none or they have no length, the span at the
 * start of the first range decides, or the one at 0.
 */
const dominantOrFirst = <Span extends { offsetMs: number }>(
  spans: readonly Span[],
  ranges: readonly Range[],
  keyOf: (span: Span) => string,
) => dominantSpan(spans, ranges, keyOf) ?? spanAt(spans, ranges[0]?.startSec ?? 0)

/**
 * Null means either that there are no spans or that no camera was shown then.
 */
export const regionAt = (spans: readonly RegionSpan[], atSec: number) => spanAt(spans, atSec)?.region ?? null
export const gameAt = (spans: readonly GameSpan[], atSec: number) => spanAt(spans, atSec)?.name ?? null

/**
 * Stretches without a camera share a key and can win, which makes the dominant region null.
 */
const regionKey = ({ region }: RegionSpan) => (region ? JSON.stringify(region) : 'none')
export const dominantRegion = (spans: readonly RegionSpan[], ranges: readonly Range[]) =>
  dominantOrFirst(spans, ranges, regionKey)?.region ?? null
export const dominantGame = (spans: readonly GameSpan[], ranges: readonly Range[]) =>
  dominantOrFirst(spans, ranges, ({ name }) => name)?.name ?? null
