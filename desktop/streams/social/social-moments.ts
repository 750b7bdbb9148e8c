/*
 * Turns scored sound windows and loudness lifts into a short list of moments. Laughter is found
 * first, from the windows alone, and lifts only raise its score; the lifts that touch no laugh are
 * then named by what was heard during them. All are ranked together, limited by the length of the
 * recording and put back in order of time. A separate pass can afterwards let another model add or
 * remove laughter.
 */
import type { SocialCategory, SocialMoment } from '../../../shared/records/vod.ts'
import type { LoudnessLift } from './loudness.ts'
import type { SoundScores, SoundWindow } from './sound-scores.ts'

interface Span {
  startMs: number
  endMs: number
}

const MIN_LAUGHTER = 0.15
const MAX_LAUGHTER_GAP_MS = 2000
/**
 * A lone window of 1,000 ms is too short, so laughter needs a longer window or a second one
 * nearby.
 */
const MIN_LAUGHTER_MS = 1200
const MIN_CHATTER_MS = 2000
const MOMENTS_PER_HOUR = 15
const HYPE_PER_HOUR = 6
const HOUR_MS = 3_600_000
/** From this score on, the laughter model's answer counts as laughter. */
const IS_LAUGHTER = 0.6
/**
 * Below this, a moment of laughter is dropped. From here up to `IS_LAUGHTER` the answer changes
 * nothing.
 */
const NO_LAUGHTER = 0.2

/**
 * Spans that merely touch do not overlap.
 */
const overlap = (a: Span, b: Span) => a.startMs < b.endMs && b.startMs < a.endMs
const spanOf = ({ offsetMs, durationMs }: Pick<SoundWindow, 'offsetMs' | 'durationMs'>): Span => ({
  startMs: offsetMs,
  endMs: offsetMs + durationMs,
})
/**
 * An empty list gives 0 instead of NaN, which matters for lifts without windows.
 */
const mean = (values: readonly number[]) =>
  values.length === 0 ? 0 : values.reduce((sum, value) => sum + value, 0) / values.length

const idOf = (category: SocialCategory, offsetMs: number) => `social-${category}-${Math.round(offsetMs / 1000)}`
/**
 * The id contains the category, so both have to change together.
 */
const named = (moment: SocialMoment, category: SocialCategory) => ({
  ...moment,
  id: idOf(category, moment.offsetMs),
  category,
})

const momentOf = (category: SocialCategory, { startMs, endMs }: Span, score: number): SocialMoment => ({
  id: idOf(category, startMs),
  offsetMs: startMs,
  durationMs: endMs - startMs,
  category,
  score: Math.min(1, score),
})

/**
 * Joins windows of laughter into runs. This relies on the windows being in order, since only the
 * last run can still grow.
 */
function findLaughter(windows: readonly SoundWindow[], lifts: readonly LoudnessLift[]): SocialMoment[] {
  const runs: (Span & { scores: number[] })[] = []
  for (const window of windows) {
    const { laughter, gameAudio } = window.scores
    // A tie goes to the game.
    if (laughter < MIN_LAUGHTER || laughter <= gameAudio) continue
    const { startMs, endMs } = spanOf(window)
    const last = runs.at(-1)
    // The gap counts from the end of the last window that was accepted. For overlapping windows it
    // is negative, so they join as well.
    if (last && startMs - last.endMs <= MAX_LAUGHTER_GAP_MS) {
      last.endMs = Math.max(last.endMs, endMs)
      last.scores.push(laughter)
    } else runs.push({ startMs, endMs, scores: [laughter] })
  }
  return runs
    .filter(({ startMs, endMs }) => endMs - startMs >= MIN_LAUGHTER_MS)
    .map((run) => {
      // The leading 0 covers a laugh without any lift; the maximum of nothing would be -Infinity.
      const peakLift = Math.max(0, ...lifts.filter((lift) => overlap(lift, run)).map((lift) => lift.peakLift))
      return momentOf('laughter', run, mean(run.scores) * 1.5 + peakLift / 40)
    })
}

/** What kind of sound made it loud; undefined for the game itself, and when it isn't clear. */
function categoryOf(
  { startMs, endMs, peakLift, overUsualPeak }: LoudnessLift,
  heard: readonly SoundScores[],
): SocialCategory | undefined {
  const howMany = (isHeard: (scores: SoundScores) => boolean) => heard.filter(isHeard).length
  // Comes before all other kinds, so loud game sound also rules out screams and outbursts.
  if (mean(heard.map(({ gameAudio }) => gameAudio)) >= 0.3) return undefined
  if (heard.some(({ scream }) => scream >= 0.08)) return 'scream'
  // Clear cheers in two windows are enough. Fainter ones need a moment well over the usual peak,
  // and a very strong lift needs no cheers at all.
  const isHype =
    howMany(({ hype }) => hype >= 0.2) >= 2 ||
    (overUsualPeak >= 2 && howMany(({ hype }) => hype >= 0.05) >= 2) ||
    (overUsualPeak >= 4 && peakLift >= 14)
  if (isHype) return 'hype'
  const isTalk = mean(heard.map(({ speech }) => speech)) >= 0.5 || heard.some(({ chatter }) => chatter >= 0.05)
  return isTalk && endMs - startMs >= MIN_CHATTER_MS ? 'chatter' : undefined
}

function classifyLifts(lifts: readonly LoudnessLift[], windows: readonly SoundWindow[]): SocialMoment[] {
  // Shared by all lifts and only moves forward, which works because lifts and windows are in
  // order. `end` starts again from it each time, so neighbouring lifts can hear the same window.
  let first = 0
  return lifts.flatMap((lift) => {
    const isOver = (window: SoundWindow | undefined) => window !== undefined && spanOf(window).endMs <= lift.startMs
    while (isOver(windows[first])) first++
    let end = first
    // Infinity stands in for the offset behind the last window and ends the loop.
    while ((windows[end]?.offsetMs ?? Infinity) < lift.endMs) end++
    const heard = windows.slice(first, end).map(({ scores }) => scores)
    const category = categoryOf(lift, heard)
    // A lift of 10 scores about 0.38, and from 17.4 on the score stays at 1.
    return category ? momentOf(category, lift, 0.3 + (lift.peakLift - 9) / 12) : []
  })
}

/** Finds the moments when people laugh, scream, cheer or talk over each other. Windows and lifts are in order. */
export function detectSocialMoments(
  windows: readonly SoundWindow[],
  lifts: readonly LoudnessLift[],
  durationMs: number,
): SocialMoment[] {
  // Rounds up and allows at least one: 30 minutes at 15 an hour give 8.
  const cap = (perHour: number) => Math.max(1, Math.ceil((durationMs * perHour) / HOUR_MS))
  const laughter = findLaughter(windows, lifts)
  const laughs = laughter.map(spanOf)
  const others = lifts.filter((lift) => !laughs.some((laugh) => overlap(laugh, lift)))

  let hypes = 0
  // Ranking must come before the count of hypes and the cut, so that the best keep their category
  // and their place. The order of time is restored last.
  return [...laughter, ...classifyLifts(others, windows)]
    .toSorted((a, b) => b.score - a.score)
    .map((moment) => {
      if (moment.category !== 'hype') return moment
      hypes++
      // Surplus hype is renamed, not removed, so it still takes up one of the places.
      return hypes > cap(HYPE_PER_HOUR) ? named(moment, 'chatter') : moment
    })
    .slice(0, cap(MOMENTS_PER_HOUR))
    .toSorted((a, b) => a.offsetMs - b.offsetMs)
}

/**
 * Has a second model, which knows laughter best, listen to each moment. Where it cannot, it says nothing, and the moment
 * stays as it is.
 */
export async function confirmLaughter(
  moments: readonly SocialMoment[],
  probabilityOf: (moment: SocialMoment) => Promise<number | undefined>,
): Promise<SocialMoment[]> {
  const confirmed: SocialMoment[] = []
  for (const moment of moments) {
    // Moments are asked about one after another, and a rejection ends the whole pass.
    const probability = await probabilityOf(moment)
    if (probability !== undefined && probability >= IS_LAUGHTER)
      confirmed.push({ ...named(moment, 'laughter'), score: Math.max(moment.score, probability) })
    else if (moment.category !== 'laughter' || probability === undefined || probability >= NO_LAUGHTER)
      confirmed.push(moment)
  }
  return confirmed
}
