import { rm, writeFile } from 'node:fs/promises'
import { extname } from 'node:path'
import type { TrimSection } from '../../../shared/records/library.ts'
import { workFileOf } from '../../files/video-names.ts'
import { argList, decimal } from '../tool/arg-list.ts'
import type { HdrColors } from '../tool/probe-streams.ts'
import { encodeTimeoutMs, runJob, type JobControls } from '../tool/run-ffmpeg.ts'
import { findStretch, steadyFrames, type FilmStretch } from './cut-start.ts'
import { leadOf, readFrom, SHOWN_FIRST } from './film-seek.ts'
import { longestShown, type PictureSize, type ShownSize, sizeOfStretch } from './picture-size.ts'

interface Files {
  input: string
  output: string
}

/** WebM files can't have the usual codecs. */
export const isWebVideo = (output: string) => extname(output).toLowerCase() === '.webm'

export const WEB_PICTURE_CODEC = argList`-c:v libvpx-vp9 -deadline realtime -cpu-used 8 -row-mt 1 -crf 30 -b:v 0`
const pictureCodec = (output: string) =>
  isWebVideo(output) ? WEB_PICTURE_CODEC : argList`-c:v libx264 -preset veryfast -crf 20`

export const soundCodec = (output: string) => argList`-c:a ${isWebVideo(output) ? 'libopus' : 'aac'} -b:a 192k`

/** The codecs need even sizes, but recordings of a window may have any. */
const EVEN_SIZE = 'scale,crop=trunc(iw/2)*2:trunc(ih/2)*2'
/** Scales pictures to one size: a recording may change its size with the game's window, but a cut must not. */
function fitInto({ width, height }: PictureSize) {
  const frame = `${Math.floor(width / 2) * 2}:${Math.floor(height / 2) * 2}`
  return `scale=${frame}:force_original_aspect_ratio=decrease:eval=frame,pad=${frame}:(ow-iw)/2:(oh-ih)/2:eval=frame`
}

/** Keeps ten bits for each colour where the clip has them, as high dynamic range needs that. */
const NEAREST_COLORS = 'format=yuv420p|yuv420p10le'

/** Older versions of the tool forget them, and the picture would look washed out. */
const colorMarks = ({ space, primaries, transfer }: HdrColors) =>
  argList`-colorspace ${space} -color_primaries ${primaries} -color_trc ${transfer}`

interface ClipCut extends Files, TrimSection {
  size?: PictureSize | undefined
  /**
   * "plain" is uncompressed, for files that will be joined: joining encoded pieces would delay the sound more with each
   * of them.
   */
  sound?: 'encoded' | 'plain' | 'none'
  /** A game beside it needs the other processors. */
  mostThreads?: number | undefined
}

/**
 * Writes a stretch of a clip to a new file, in whole frames from the one that is shown at its start. Its pictures get the
 * size that most of them have unless another is given. Answers what was really cut.
 */
export async function cutClip(
  ffmpegPath: string,
  { input, output, startSec, endSec, size, sound = 'encoded', mostThreads }: ClipCut,
  controls?: JobControls,
): Promise<FilmStretch> {
  const wanted = { startSec, endSec }
  const [stretch, frame] = await Promise.all([
    findStretch(ffmpegPath, input, wanted, controls),
    size ?? sizeOfStretch(ffmpegPath, input, wanted, controls),
  ])
  const durationSec = stretch.endSec - stretch.startSec
  const threads = mostThreads ? argList`-threads ${mostThreads}` : []
  const args = [
    ...threads,
    ...argList`-y -reinit_filter 0`,
    ...readFrom(stretch.startSec + stretch.earlySec, stretch.leadSec),
    ...argList`-i ${input}`,
    ...argList`-map 0:v:0 -map 0:a? -t ${decimal(durationSec, 6)}`,
    ...argList`-vf ${steadyFrames(stretch)},${frame ? fitInto(frame) : EVEN_SIZE},${NEAREST_COLORS}`,
    ...pictureCodec(output),
    ...threads,
    ...(stretch.hdr ? colorMarks(stretch.hdr) : []),
    ...argList`-g 60 -keyint_min 60`,
    ...SOUND[sound](output),
    ...argList`-movflags +faststart ${output}`,
  ]
  await runJob(ffmpegPath, { args, timeoutMs: encodeTimeoutMs(durationSec), label: 'trim', durationSec }, controls)
  return stretch
}

/**
 * Lets the tool hold back any number of pictures, because a microphone may have been switched on late. Older tools fail
 * after a few seconds.
 */
export const WAIT_FOR_SOUND: readonly string[] = argList`-max_muxing_queue_size 100000`

/**
 * Fills gaps in the sound, and removes what is from before the cut, because video players ignore the sound's time
 * stamps.
 */
export const FILL_GAPS = 'atrim=start=0,aresample=async=1:min_hard_comp=0.01:first_pts=0'
export const EVEN_SOUND: readonly string[] = [...argList`-af ${FILL_GAPS}`, ...WAIT_FOR_SOUND]
const SOUND = {
  encoded: (output: string) => [...EVEN_SOUND, ...soundCodec(output)],
  plain: () => [...EVEN_SOUND, ...argList`-c:a pcm_s16le -ar 48000`],
  none: () => ['-an'],
}

export interface SectionCut extends Files {
  /** In order, without overlaps. A section may come from a file of its own. */
  sections: readonly (TrimSection & { input?: string })[]
  /** Full path, without an ending, that the names of the part files start with. */
  stem: string
}

/** Writes several stretches of a clip to one new file. Answers what was really cut. */
export async function cutSections(
  ffmpegPath: string,
  { input, output, sections, stem }: SectionCut,
  { signal, onProgress }: JobControls = {},
): Promise<FilmStretch[]> {
  const parts = sections.map((section, index) => ({ ...section, output: workFileOf(`${stem}-part${index}.mov`) }))
  const listFile = `${stem}.concat.txt`
  const totalSec = sections.reduce((total, { startSec, endSec }) => total + endSec - startSec, 0)
  const cuts: FilmStretch[] = []
  let list = ''
  let doneSec = 0
  try {
    const sizes: ShownSize[] = []
    for (const { startSec, endSec, input: own = input } of sections) {
      const shown = await sizeOfStretch(ffmpegPath, own, { startSec, endSec }, { signal })
      if (shown) sizes.push({ size: shown, sec: endSec - startSec })
    }
    const size = longestShown(sizes)
    for (const part of parts) {
      const partSec = part.endSec - part.startSec
      const cut = await cutClip(
        ffmpegPath,
        { input, ...part, size, sound: 'plain' },
        {
          signal,
          onProgress: (share) => onProgress?.((doneSec + share * partSec) / totalSec),
        },
      )
      list += `file ${quotedPath(part.output)}\nduration ${(cut.endSec - cut.startSec).toFixed(6)}\n`
      cuts.push(cut)
      doneSec += partSec
    }
    await writeFile(listFile, list)
    await joinParts(ffmpegPath, { listFile, output, durationSec: totalSec }, { signal })
    return cuts
  } finally {
    await Promise.all([listFile, ...parts.map((part) => part.output)].map((file) => rm(file, { force: true })))
  }
}

/** Joins the pictures as they are, and encodes the sound of all in one go. */
async function joinParts(
  ffmpegPath: string,
  { listFile, output, durationSec }: { listFile: string; output: string; durationSec: number },
  controls: JobControls,
) {
  const args = [
    ...argList`-y -f concat -safe 0 -i ${listFile} -map 0:v -map 0:a? -c:v copy`,
    ...EVEN_SOUND,
    ...soundCodec(output),
    ...argList`-movflags +faststart ${output}`,
  ]
  await runJob(ffmpegPath, { args, timeoutMs: encodeTimeoutMs(durationSec), label: 'concat', durationSec }, controls)
}

/** A path as it stands in a list file. */
export const quotedPath = (path: string) =>
  `'${(process.platform === 'win32' ? path.replaceAll('\\', '/') : path).replaceAll("'", String.raw`'\''`)}'`

/** Writes a silent copy of a clip. */
export async function stripAudio(ffmpegPath: string, { input, output }: Files, controls?: JobControls): Promise<void> {
  const args = argList`-y -i ${input} -c copy -an -movflags +faststart ${output}`
  await runJob(ffmpegPath, { args, timeoutMs: 60_000, label: 'strip-audio' }, controls)
}

/** In the shape that the film is shown in: its pixels needn't be square. */
const POSTER_SIZE = 'scale=640:2*round(320/dar),setsar=1'

/** Writes the picture that stands for a clip, taken shortly after its start. */
export async function writePoster(
  ffmpegPath: string,
  { input, output, durationSec }: Files & { durationSec: number },
  controls?: JobControls,
): Promise<void> {
  const atSec = Math.max(0, Math.min(durationSec * 0.1, Math.max(0, durationSec - 0.1)))
  const args = [
    '-y',
    ...readFrom(atSec, await leadOf(input)),
    ...argList`-i ${input} -frames:v 1 -vf ${SHOWN_FIRST},${POSTER_SIZE} -q:v 3 -update 1 ${output}`,
  ]
  await runJob(ffmpegPath, { args, timeoutMs: 20_000, label: 'poster' }, controls)
}
