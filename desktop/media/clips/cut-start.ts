import type { TrimSection } from '../../../shared/records/library.ts'
import { argList, decimal } from '../tool/arg-list.ts'
import { frameRate, parseFfmpegBanner, type HdrColors } from '../tool/probe-streams.ts'
import { runFfmpeg, type JobControls } from '../tool/run-ffmpeg.ts'
import { HELD_ON, leadOf } from './film-seek.ts'
import { readSteadyFrameSec } from './steady-frames.ts'

/** How far back to look for the frame before the cut. There nearly always is one within this time. */
const LOOK_BACK_SEC = 1
/** How far ahead to look for the next frame. If it comes even later, the sound may be slightly out of sync. */
const LONGEST_STILL_SEC = 600
/** Frames lie in files in another order than they are shown. */
const LOOK_AHEAD_SEC = 0.5
/** Some films round their times to milliseconds. */
const ROUNDING_SEC = 0.0006
const USUAL_FRAME_RATE = 30
const TIMEOUT_MS = 60_000
const MAX_LIST_BYTES = 20_000_000
const MAX_BANNER_CHARS = 32_000

/** A stretch of a film in whole frames: it begins with the one that is on the screen at the wanted time. */
export interface FilmStretch extends TrimSection {
  frameSec: number
  /** How much earlier than at 0, where players begin to count, the media tool does. */
  earlySec: number
  /** See `leadOf`. */
  leadSec?: number
  /** The film leaves out frames while nothing moves, maybe to its end. */
  leavesOut?: true
  hdr?: HdrColors | undefined
}

/** Repeats a frame that stands still, also one from before the stretch. */
export const steadyFrames = ({ frameSec, leavesOut }: Pick<FilmStretch, 'frameSec' | 'leavesOut'>): string =>
  `${leavesOut ? `${HELD_ON},` : ''}fps=${decimal(1 / frameSec, 6)}:start_time=0`

/**
 * Moves a stretch to whole frames. A cut at a time between two frames would begin with the later one, but the player
 * saw the earlier one. This decodes nothing, so it takes little more than starting the tool.
 */
export async function findStretch(
  ffmpegPath: string,
  input: string,
  wanted: TrimSection,
  controls: JobControls = {},
): Promise<FilmStretch> {
  const steadySec = await readSteadyFrameSec(input)
  if (steadySec) {
    const startSec = Math.floor((wanted.startSec + ROUNDING_SEC) / steadySec) * steadySec
    return { ...wholeFrames(startSec, wanted.endSec, steadySec), frameSec: steadySec, earlySec: 0 }
  }
  const { times, fps, ...facts } = await lookInto(ffmpegPath, input, wanted, controls)
  const frameSec = 1 / fps
  const startSec = startOf(times, wanted.startSec, frameSec)
  return { ...wholeFrames(startSec, wanted.endSec, frameSec), frameSec, leavesOut: true, ...facts }
}

function wholeFrames(startSec: number, endSec: number, frameSec: number): TrimSection {
  const frames = Math.ceil((endSec - startSec - ROUNDING_SEC) / frameSec)
  return { startSec, endSec: startSec + Math.max(1, frames) * frameSec }
}

/**
 * When the frame begins that is shown at a time. If it is shown for long, a later time that keeps the next frame in
 * sync.
 */
function startOf(times: readonly number[], atSec: number, frameSec: number): number {
  const shown = Math.max(...times.filter((sec) => sec <= atSec + ROUNDING_SEC))
  const next = Math.min(...times.filter((sec) => sec > atSec + ROUNDING_SEC))
  if (!Number.isFinite(next)) return atSec
  if (next - shown < 1.5 * frameSec) return shown
  return Math.max(0, shown, next - Math.ceil((next - atSec) / frameSec) * frameSec)
}

/** What the media tool tells of the frames around a time. */
interface Look {
  banner: string
  earlySec: number
  /** When frames are shown, from a little before that time on. */
  times: number[]
}

async function lookInto(ffmpegPath: string, input: string, { startSec, endSec }: TrimSection, controls: JobControls) {
  const leadSec = await leadOf(input)
  const fromSec = Math.max(0, startSec - LOOK_BACK_SEC - leadSec)
  const near = await listFrames(ffmpegPath, input, fromSec, startSec + LOOK_AHEAD_SEC, controls)
  const isStill = near.times.every((sec) => sec <= startSec + ROUNDING_SEC)
  const farthestSec = Math.min(endSec, startSec + LONGEST_STILL_SEC)
  const { banner, earlySec, times } = isStill
    ? await listFrames(ffmpegPath, input, fromSec, farthestSec, controls)
    : near
  const probe = parseFfmpegBanner(banner)
  const { hdr } = probe?.streams.find(({ kind }) => kind === 'video') ?? {}
  return { times, earlySec, leadSec, hdr, fps: (probe && frameRate(probe)) ?? USUAL_FRAME_RATE }
}

async function listFrames(
  ffmpegPath: string,
  input: string,
  fromSec: number,
  untilSec: number,
  { signal }: JobControls,
): Promise<Look> {
  const args = argList`-hide_banner -ss ${decimal(fromSec, 6)} -to ${decimal(untilSec, 6)} -i ${input}
    -map 0:v:0 -c copy -f framecrc pipe:1`
  const limits = { maxBytes: MAX_LIST_BYTES, tailChars: MAX_BANNER_CHARS }
  const { stdout, stderrTail } = await runFfmpeg(ffmpegPath, args, TIMEOUT_MS, 'trim', { signal, ...limits })
  // Sound may begin before 0, to get its codec going. The tool counts from there, players count from 0.
  const earlySec = Number(/^ *Duration: .*start: -([\d.]+)/m.exec(stderrTail)?.[1] ?? 0)
  const times = timesIn(stdout.toString()).map((sec) => fromSec + sec - earlySec)
  return { banner: stderrTail, earlySec, times }
}

/** When the frames of a list are shown, counted from where it begins. */
function timesIn(list: string): number[] {
  const [, ticks = '1', perSec = '1'] = /^#tb 0: (\d+)\/(\d+)/m.exec(list) ?? []
  return [...list.matchAll(/^0, *-?\d+, *(-?\d+),/gm)].map(
    ([, time]) => (Number(time) * Number(ticks)) / Number(perSec),
  )
}
