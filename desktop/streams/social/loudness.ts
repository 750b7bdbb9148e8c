/** How loud the last moments were, noted ten times a second. */
export interface LoudnessFrame {
  /** From the start of the recording, like all offsets here. */
  offsetMs: number
  /** -70 for silence. */
  lufs: number
}

/** A stretch that is louder than the minute around it. */
export interface LoudnessLift {
  startMs: number
  endMs: number
  /** Its largest rise over the local median, in LU. */
  peakLift: number
  /** How far it reaches above what is loud in the whole recording. */
  overUsualPeak: number
}

const SILENCE_LUFS = -70
/** Below this loudness, rises don't count. */
const QUIET_LUFS = -40
const MIN_LIFT = 9
const MAX_GAP_MS = 2000
const MIN_LIFT_MS = 700
const HALF_MINUTE_FRAMES = 300
const USUAL_PEAK = 0.95

/** The part of ffmpeg's filter graph that measures the sound called "l" and logs what it finds. */
export const LOUDNESS_GRAPH =
  '[l]aresample=48000,asetnsamples=n=4800:p=0,ebur128=metadata=1,ametadata=mode=print:key=lavfi.r128.M,anullsink'

/** Reads the log of `LOUDNESS_GRAPH`, line by line, for a file that starts there in the recording. */
export function createLoudnessReader(startMs: number): (line: string) => LoudnessFrame | undefined {
  let offsetMs: number | undefined
  return (line) => {
    const time = /pts_time:\s*(-?[\d.]+)/.exec(line)?.[1]
    if (time !== undefined) {
      offsetMs = startMs + Math.round(Number(time) * 1000)
      return undefined
    }
    const value = /lavfi\.r128\.M=(\S+)/.exec(line)?.[1]
    if (value === undefined || offsetMs === undefined) return undefined
    const lufs = Number(value)
    return { offsetMs, lufs: Number.isFinite(lufs) ? Math.max(SILENCE_LUFS, lufs) : SILENCE_LUFS }
  }
}

function usualPeak(frames: readonly LoudnessFrame[]) {
  const heard = frames.flatMap(({ lufs }) => (lufs > SILENCE_LUFS ? lufs : [])).toSorted((a, b) => a - b)
  return heard[Math.floor(heard.length * USUAL_PEAK)] ?? SILENCE_LUFS
}

/** The median of the minute around each frame. */
function localMedians(frames: readonly LoudnessFrame[]): number[] {
  const sorted: number[] = []
  function placeOf(lufs: number) {
    let [from, until] = [0, sorted.length]
    while (from < until) {
      const middle = (from + until) >> 1
      if ((sorted[middle] ?? 0) < lufs) from = middle + 1
      else until = middle
    }
    return from
  }
  const enter = (frame: LoudnessFrame | undefined) => frame && sorted.splice(placeOf(frame.lufs), 0, frame.lufs)
  const leave = (frame: LoudnessFrame | undefined) => frame && sorted.splice(placeOf(frame.lufs), 1)

  for (const frame of frames.slice(0, HALF_MINUTE_FRAMES - 1)) enter(frame)
  return frames.map((_, index) => {
    enter(frames[index + HALF_MINUTE_FRAMES - 1])
    leave(frames[index - HALF_MINUTE_FRAMES - 1])
    return sorted[sorted.length >> 1] ?? SILENCE_LUFS
  })
}

/** The frames are in the order of their time. */
export function findLoudnessLifts(frames: readonly LoudnessFrame[]): LoudnessLift[] {
  const peak = usualPeak(frames)
  const medians = localMedians(frames)
  const lifts: LoudnessLift[] = []
  for (const [index, { offsetMs, lufs }] of frames.entries()) {
    const lift = lufs - (medians[index] ?? lufs)
    if (lift < MIN_LIFT || lufs <= QUIET_LUFS) continue
    const last = lifts.at(-1)
    if (last && offsetMs - last.endMs <= MAX_GAP_MS) {
      last.endMs = offsetMs
      last.peakLift = Math.max(last.peakLift, lift)
      last.overUsualPeak = Math.max(last.overUsualPeak, lufs - peak)
    } else lifts.push({ startMs: offsetMs, endMs: offsetMs, peakLift: lift, overUsualPeak: lufs - peak })
  }
  return lifts.filter(({ startMs, endMs }) => endMs - startMs >= MIN_LIFT_MS)
}
