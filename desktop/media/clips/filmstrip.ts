import { argList } from '../tool/arg-list.ts'
import { runJob, type JobControls } from '../tool/run-ffmpeg.ts'
import { readFrameSec } from './steady-frames.ts'

const FRAME_WIDTH = 160
const NATURAL_SHAPE = `scale=${FRAME_WIDTH}:-1`
/** For recordings that may have changed their shape on the way: frames in a row are of one height. */
const COMMON_SHAPE = `scale=${FRAME_WIDTH}:90:force_original_aspect_ratio=decrease,pad=${FRAME_WIDTH}:90:(ow-iw)/2:(oh-ih)/2`
const WHOLE_CLIP_FRAMES = 12
const TIMEOUT_MS = 30_000
/** Longer clips are sought frame by frame; reading all of them would take too long. */
const MAX_READ_SEC = 60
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

/** Draws evenly spaced frames of a stretch side by side into one picture. */
export function filmstripArgs(
  { input, files = [], output, frames, startSec, endSec, durationSec }: FilmstripWindow,
  shape = NATURAL_SHAPE,
): string[] {
  const whole = { path: input, fromSec: 0, untilSec: durationSec }
  const numbers = Array.from({ length: frames }, (_, index) => index)
  const inputs = numbers.flatMap((frame) => {
    const atSec = startSec + (frame * (endSec - startSec)) / frames
    const { path, fromSec, untilSec } = files.findLast((file) => file.fromSec <= atSec) ?? files[0] ?? whole
    const inFile = Math.max(0, Math.min(atSec, untilSec - END_SEC) - fromSec)
    return argList`-ss ${inFile.toFixed(3)} -i ${path}`
  })
  const scaled = numbers.map((frame) => `[${frame}:v]${shape}[f${frame}]`)
  const stacked =
    frames > 1 ? `${numbers.map((frame) => `[f${frame}]`).join('')}hstack=inputs=${frames}[strip]` : '[f0]copy[strip]'
  const graph = [...scaled, stacked].join(';')
  return ['-y', ...inputs, ...argList`-filter_complex ${graph} -map [strip] -frames:v 1 -update 1 ${output}`]
}

export async function writeFilmstripWindow(ffmpegPath: string, window: FilmstripWindow, controls?: JobControls) {
  const isSteady = !window.files && (await readFrameSec(window.input))
  const shape = isSteady ? NATURAL_SHAPE : COMMON_SHAPE
  await runJob(ffmpegPath, { args: filmstripArgs(window, shape), timeoutMs: TIMEOUT_MS, label: 'filmstrip' }, controls)
}

/** Draws the whole clip as one row of small frames. */
export async function writeFilmstrip(
  ffmpegPath: string,
  clip: Pick<FilmstripWindow, 'input' | 'files' | 'output' | 'durationSec'> & { frames?: number },
  controls?: JobControls,
): Promise<void> {
  const { input, files, output, durationSec, frames = WHOLE_CLIP_FRAMES } = clip
  // The media tool would begin the row anew where the recording changes its size.
  if (files || durationSec > MAX_READ_SEC || !(await readFrameSec(input))) {
    const window = { input, output, frames, startSec: 0, endSec: durationSec, durationSec, ...(files && { files }) }
    return writeFilmstripWindow(ffmpegPath, window, controls)
  }
  const filter = `fps=${frames / durationSec},${NATURAL_SHAPE},tile=${frames}x1`
  const args = argList`-y -i ${input} -frames:v 1 -vf ${filter} -update 1 ${output}`
  return runJob(ffmpegPath, { args, timeoutMs: TIMEOUT_MS, label: 'filmstrip' }, controls)
}
