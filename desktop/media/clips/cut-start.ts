import { argList, decimal } from '../tool/arg-list.ts'
import { parseFfmpegBanner, type HdrColors } from '../tool/probe-streams.ts'
import { runFfmpeg, type JobControls } from '../tool/run-ffmpeg.ts'
import { readFrameSec } from './steady-frames.ts'

/** Even a still scene has a frame in this time. */
const LOOK_BACK_SEC = 1
/** Frames lie in files in another order than they are shown. */
const LOOK_AHEAD_SEC = 0.5
/** The media tool may begin to read this much earlier than it is told to. */
const SEEK_SLACK_SEC = 0.15
/** Times come rounded to microseconds. */
const ROUNDING_SEC = 0.00001
const TIMEOUT_MS = 60_000
const MAX_LIST_BYTES = 20_000_000
const MAX_BANNER_CHARS = 32_000

export interface PictureSize {
  width: number
  height: number
}

export interface CutStart {
  /** When the frame begins that is on the screen at the wanted time. */
  startSec: number
  hdr?: HdrColors | undefined
  /** Of the first picture; known where later ones may have another size. */
  size?: PictureSize | undefined
}

/**
 * Finds where a cut has to begin. At the wanted time itself, between two frames, it would start with the one after the
 * frame that the player chose. One picture at most is decoded for it: at worst it takes as long as starting the tool.
 */
export async function findCutStart(
  ffmpegPath: string,
  input: string,
  atSec: number,
  { signal }: JobControls = {},
): Promise<CutStart> {
  const frameSec = await readFrameSec(input)
  if (frameSec) return { startSec: Math.floor((atSec + ROUNDING_SEC) / frameSec) * frameSec }

  const fromSec = Math.max(0, atSec - LOOK_BACK_SEC)
  const args = argList`-hide_banner -ss ${decimal(fromSec, 6)} -to ${decimal(atSec + LOOK_AHEAD_SEC, 6)} -i ${input}
    -noaccurate_seek -ss ${decimal(atSec + SEEK_SLACK_SEC, 6)} -t 0.01 -i ${input}
    -map 0:v:0 -c copy -f framecrc pipe:1 -map 1:v:0 -frames:v 1 -f null -`
  const limits = { maxBytes: MAX_LIST_BYTES, tailChars: MAX_BANNER_CHARS }
  const { stdout, stderrTail } = await runFfmpeg(ffmpegPath, args, TIMEOUT_MS, 'trim', { signal, ...limits })
  const picture = parseFfmpegBanner(stderrTail)?.streams.find(({ kind }) => kind === 'video')
  // Sound may begin before 0, to get its codec going. The tool counts from there, players count from 0.
  const earlySec = Number(/^ *Duration: .*start: -([\d.]+)/m.exec(stderrTail)?.[1] ?? 0)

  const list = stdout.toString()
  const [, ticks = '1', perSec = '1'] = /^#tb 0: (\d+)\/(\d+)/m.exec(list) ?? []
  const starts = [...list.matchAll(/^0, *-?\d+, *(-?\d+),/gm)].map(
    ([, time]) => fromSec + (Number(time) * Number(ticks)) / Number(perSec),
  )
  const shown = starts.filter((sec) => sec >= 0 && sec <= atSec + earlySec + ROUNDING_SEC)
  // Without a frame after it, the last one is where a cut-off recording breaks off.
  const startSec = shown.length > 0 && shown.length < starts.length ? Math.max(...shown) : atSec
  return { startSec, hdr: picture?.hdr, size: decodedSize(stderrTail) }
}

function decodedSize(banner: string): PictureSize | undefined {
  const [, width, height] = /Stream #1:0.*: wrapped_avframe,.* (\d+)x(\d+)[ ,]/.exec(banner) ?? []
  return width && height ? { width: Number(width), height: Number(height) } : undefined
}
