import { mkdir, rm, writeFile } from 'node:fs/promises'
import { basename, dirname, join } from 'node:path'
import { pathWithEnding } from '../../files/name-length.ts'
import { quotedPath } from '../clips/clip-jobs.ts'
import { findStretch } from '../clips/cut-start.ts'
import { cropFilter } from '../composition/facecam-picture.ts'
import { argList } from '../tool/arg-list.ts'
import { encodeTimeoutMs, runJob } from '../tool/run-ffmpeg.ts'
import { THREADS_BESIDE_GAME } from './beside-game.ts'

/** A stretch of one camera segment. */
export interface CameraPart {
  file: string
  inSec: number
  durationSec: number
}

export interface CameraCut {
  parts: readonly CameraPart[]
  durationSec: number
}

const FRAME_RATE = 30
const ENCODE_ARGS = argList`-an -c:v libx264 -preset veryfast -crf 23 -pix_fmt yuv420p -r ${FRAME_RATE} -movflags +faststart`

/** Writes a clip's camera track: exactly the cut's length, with the last picture held where there is none. */
export async function cutFacecamTrack(ffmpegPath: string, cut: CameraCut, output: string): Promise<void> {
  // In the footage's folder, so that it is deleted with that if the program ends now.
  const workPath = join(dirname(cut.parts[0]?.file ?? output), basename(output))
  const listFile = pathWithEnding(workPath, '.concat.txt')
  const folder = pathWithEnding(workPath, '.pictures')
  const timeoutMs = encodeTimeoutMs(cut.durationSec)
  try {
    await mkdir(folder, { recursive: true })
    const pictures = await extractPictures(ffmpegPath, cut, folder, timeoutMs)
    const start = await nearestFrame(ffmpegPath, pictures.parts[0])
    await writeFile(listFile, joinedInStep(pictures.parts, start))
    const length = seconds(cut.durationSec)
    const filter = [
      `trim=start=${seconds(start)}:end=${seconds(start + cut.durationSec)}`,
      `setpts=PTS-${seconds(start)}/TB`,
      `fps=${FRAME_RATE}:start_time=0`,
      `tpad=stop_mode=clone:stop_duration=${length}`,
      `trim=duration=${length}`,
      'scale=out_color_matrix=bt709', // the same colours as in the game's recording
    ].join(',')
    const args = [
      ...argList`-y -threads ${THREADS_BESIDE_GAME} -f concat -safe 0 -i ${listFile}`,
      ...argList`-vf ${filter} -colorspace bt709 -threads ${THREADS_BESIDE_GAME}`,
      ...ENCODE_ARGS,
      output,
    ]
    await runJob(ffmpegPath, { args, timeoutMs, label: 'facecam-cut', durationSec: cut.durationSec })
  } finally {
    await Promise.all([listFile, folder].map((path) => rm(path, { recursive: true, force: true })))
  }
}

/*
 * Cameras and clips count their frames from different times. Where those of a segment stood midway between the track's,
 * some would be left out and others doubled all along, so each segment moves by up to half a frame.
 */

async function nearestFrame(ffmpegPath: string, first: CameraPart | undefined) {
  if (!first) return 0
  const startSec = first.inSec + 0.5 / FRAME_RATE
  const shown = await findStretch(ffmpegPath, first.file, { startSec, endSec: startSec + 1 })
  return Math.abs(shown.startSec - first.inSec) < 1 / FRAME_RATE ? shown.startSec : first.inSec
}

/** The list of the segments, each of which ends a whole number of frames after the start. */
function joinedInStep(parts: readonly CameraPart[], startSec: number) {
  let plannedSec = 0
  let joinedSec = 0
  return parts
    .map(({ file, inSec, durationSec }) => {
      plannedSec += inSec + durationSec
      const endSec = startSec + Math.round((plannedSec - startSec) * FRAME_RATE) / FRAME_RATE
      const lengthSec = endSec - joinedSec
      joinedSec = endSec
      return `file ${quotedPath(file)}\ninpoint 0\noutpoint ${seconds(lengthSec)}\n`
    })
    .join('')
}

const seconds = (value: number) => value.toFixed(6)

/** Copies only the picture of every segment to a file of its own: with their sound, they couldn't be joined exactly. */
async function extractPictures(
  ffmpegPath: string,
  cut: CameraCut,
  folder: string,
  timeoutMs: number,
): Promise<CameraCut> {
  const sources = [...new Set(cut.parts.map(({ file }) => file))]
  const pictureOf = new Map(sources.map((source, index) => [source, join(folder, `${index}.mkv`)]))
  const extract = (some: readonly string[]) => {
    const outputs = some.flatMap(
      (source, index) => argList`-map ${index}:v:0 -c copy -f matroska ${pictureOf.get(source) ?? ''}`,
    )
    const args = ['-y', '-copyts', ...some.flatMap((source) => ['-i', source]), ...outputs]
    return runJob(ffmpegPath, { args, timeoutMs, label: 'facecam-pictures' })
  }
  const withPictures = (parts: readonly CameraPart[]) =>
    parts.map(({ file, inSec, durationSec }) => ({ file: pictureOf.get(file) ?? file, inSec, durationSec }))

  try {
    await extract(sources)
    return { ...cut, parts: withPictures(cut.parts) }
  } catch {
    // One segment without a picture makes the joint run fail. Running each by itself shows which it is.
    const empty = new Set<string>()
    for (const source of sources)
      await extract([source]).catch((error: Error) => {
        if (!/matches no streams|found no picture to write/.test(error.message)) throw error
        empty.add(source)
      })
    return { ...cut, parts: withPictures(holdMissingPictures(cut.parts, empty)) }
  }
}

/** Holds the picture before a segment that has none. */
function holdMissingPictures(parts: readonly CameraPart[], empty: ReadonlySet<string>): CameraPart[] {
  const held: CameraPart[] = []
  for (const part of parts) {
    if (!empty.has(part.file)) {
      held.push({ ...part })
      continue
    }
    const before = held.at(-1)
    if (!before) throw new Error('the camera footage the clip starts in has no picture')
    before.durationSec += part.durationSec
  }
  if (empty.size > 0) console.warn('[facecam] segments with no picture are held across', { segments: empty.size })
  return held
}

export interface FrameCrop {
  input: string
  output: string
  /** The camera's place in the picture, in shares of it. */
  region: { x: number; y: number; w: number; h: number }
  durationSec: number
}

/** Writes a camera track cut out of a clip's own picture. */
export async function cropFrameCamera(
  ffmpegPath: string,
  { input, output, region: { x, y, w, h }, durationSec }: FrameCrop,
): Promise<void> {
  await mkdir(dirname(output), { recursive: true })
  const filter = cropFilter({ x, y, width: w, height: h })
  const args = [...argList`-y -i ${input} -map 0:v:0 -vf ${filter}`, ...ENCODE_ARGS, output]
  const timeoutMs = encodeTimeoutMs(durationSec)
  await runJob(ffmpegPath, { args, timeoutMs, label: 'facecam-frame-crop', durationSec })
}
