import { rm } from 'node:fs/promises'
import { argList } from '../tool/arg-list.ts'
import { runJob, type JobControls, type MediaJob } from '../tool/run-ffmpeg.ts'
import { HELD_ON, leadOf, readFrom, SHOWN_FIRST } from './film-seek.ts'
import { readSteadyFrameSec } from './steady-frames.ts'

const FRAME_WIDTH = 160
/** As the film is shown: its pixels needn't be square. */
const NATURAL_SHAPE = `scale=${FRAME_WIDTH}:round(${FRAME_WIDTH}/dar),setsar=1`
/** For recordings that may have changed their shape on the way: frames in a row are of one height. */
const COMMON_SHAPE = String.raw`scale=round(min(${FRAME_WIDTH}\,90*dar)):round(min(90\,${FRAME_WIDTH}/dar)):eval=frame,pad=${FRAME_WIDTH}:90:(ow-iw)/2:(oh-ih)/2:eval=frame,setsar=1`
const AS_DRAWN = 'null'
const WHOLE_CLIP_FRAMES = 12
const TIMEOUT_MS = 30_000
/** In longer clips, the tool jumps to each frame, because reading the whole clip would take too long. */
const MAX_READ_SEC = 20
/**
 * How much video may be open at a time. The media tool keeps an index of all frames, which needs about 100 MB for this
 * much.
 */
const OPEN_AT_ONCE_SEC = 6 * 3600
/** Nearer to its end, a file may have no frame left. */
const END_SEC = 0.1

/** A file and the seconds that it holds of a recording. */
export interface RecordedFile {
  path: string
  fromSec: number
  untilSec: number
}

export interface FilmstripWindow {
  input: string
  /** Of a recording that goes on in further files. */
  files?: readonly RecordedFile[]
  output: string
  frames: number
  startSec: number
  endSec: number
  durationSec: number
}

interface Still {
  path: string
  /** In the file. */
  atSec: number
}

/** Evenly spaced. */
function stillsOf({ input, files = [], frames, startSec, endSec, durationSec }: FilmstripWindow): Still[] {
  const whole = { path: input, fromSec: 0, untilSec: durationSec }
  return Array.from({ length: frames }, (_, frame) => {
    const atSec = startSec + (frame * (endSec - startSec)) / frames
    const { path, fromSec, untilSec } = files.findLast((file) => file.fromSec <= atSec) ?? files[0] ?? whole
    return { path, atSec: Math.max(0, Math.min(atSec, untilSec - END_SEC) - fromSec) }
  })
}

async function inputOf({ path, atSec }: Still) {
  const leadSec = await leadOf(path)
  // All that lies before the time would take too long to draw. Whole pictures are near enough.
  const onlyWhole = leadSec > 0 ? argList`-skip_frame nokey` : []
  return [...onlyWhole, ...readFrom(atSec, leadSec), '-i', path]
}

/** Each one's arguments for the media tool. */
type Inputs = readonly (readonly string[])[]

/** Puts the first picture of each input beside the one before. */
function rowJob(inputs: Inputs, shape: string, output: string): MediaJob {
  const shaped = inputs.map((_, place) => `[${place}:v]${shape}[f${place}]`)
  const row = inputs.map((_, place) => `[f${place}]`).join('')
  const joined = inputs.length > 1 ? `${row}hstack=inputs=${inputs.length}[strip]` : '[f0]copy[strip]'
  const graph = [...shaped, joined].join(';')
  const args = [
    '-y',
    // Each thread would hold some pictures more.
    ...inputs.flatMap((input) => [...argList`-threads 1 -reinit_filter 0`, ...input]),
    ...argList`-filter_complex ${graph} -map [strip] -frames:v 1 -update 1 ${output}`,
  ]
  return { args, timeoutMs: TIMEOUT_MS, label: 'filmstrip' }
}

/** Draws two parts of a row at a time, and puts them together. */
async function drawInParts(
  draw: (inputs: Inputs, output: string, shape?: string) => Promise<void>,
  rows: readonly Inputs[],
  output: string,
) {
  const parts = rows.map((inputs, place) => ({ inputs, path: `${output}.${place}.png` }))
  const waiting = [...parts]
  async function drawNext() {
    for (let part = waiting.shift(); part; part = waiting.shift()) await draw(part.inputs, part.path)
  }
  const drawing = [drawNext(), drawNext()]
  try {
    await Promise.all(drawing)
    const drawn = parts.map(({ path }) => ['-i', path])
    await draw(drawn, output, AS_DRAWN)
  } finally {
    waiting.length = 0
    await Promise.allSettled(drawing)
    await Promise.all(parts.map(({ path }) => rm(path, { force: true })))
  }
}

/** Draws evenly spaced frames of a stretch side by side into one picture. */
export async function writeFilmstripWindow(ffmpegPath: string, window: FilmstripWindow, controls?: JobControls) {
  const { input, files, output, durationSec } = window
  const isSteady = !files && (await readSteadyFrameSec(input))
  const ownShape = `${SHOWN_FIRST},${isSteady ? NATURAL_SHAPE : COMMON_SHAPE}`
  const stills = await Promise.all(stillsOf(window).map(inputOf))
  const lengths = files?.map(({ fromSec, untilSec }) => untilSec - fromSec) ?? [durationSec]
  const atOnce = Math.max(1, Math.floor(OPEN_AT_ONCE_SEC / Math.max(...lengths)))
  const draw = (inputs: Inputs, to: string, shape = ownShape) => runJob(ffmpegPath, rowJob(inputs, shape, to), controls)
  if (stills.length <= atOnce) return draw(stills, output)
  const rows = Array.from({ length: Math.ceil(stills.length / atOnce) }, (_, row) =>
    stills.slice(row * atOnce, (row + 1) * atOnce),
  )
  return drawInParts(draw, rows, output)
}

/** Draws the whole clip as one row of small frames. */
export async function writeFilmstrip(
  ffmpegPath: string,
  clip: Pick<FilmstripWindow, 'input' | 'files' | 'output' | 'durationSec'> & { frames?: number },
): Promise<void> {
  const { input, files, output, durationSec, frames = WHOLE_CLIP_FRAMES } = clip
  if (files || durationSec > MAX_READ_SEC || !(await readSteadyFrameSec(input))) {
    const window = { input, output, frames, startSec: 0, endSec: durationSec, durationSec, ...(files && { files }) }
    return writeFilmstripWindow(ffmpegPath, window)
  }
  const filter = `${HELD_ON},fps=${frames / durationSec},${NATURAL_SHAPE},tile=${frames}x1`
  const args = argList`-y -reinit_filter 0 -i ${input} -frames:v 1 -vf ${filter} -update 1 ${output}`
  return runJob(ffmpegPath, { args, timeoutMs: TIMEOUT_MS, label: 'filmstrip' })
}
