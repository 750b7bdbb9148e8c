import { toNamespacedPath } from 'node:path'
import type { TrimSection } from '../../../shared/records/library.ts'
import { EMPTY_START_SEC } from '../captions/animated-png.ts'
import { isWebVideo, WEB_PICTURE_CODEC } from '../clips/clip-jobs.ts'
import { steadyFrames, type FilmStretch } from '../clips/cut-start.ts'
import { readFrom } from '../clips/film-seek.ts'
import { argList, decimal } from '../tool/arg-list.ts'
import type { PictureFacts } from '../tool/probe-streams.ts'
import { basePicture, type BaseFit } from './base-picture.ts'
import { colorsOf, CompositionError, evenPixels, requirePath, share, type Frame, type Size } from './checks.ts'
import { borderShape, drawBorder, facecamCrop, placeFacecam, type FacecamPlace } from './facecam-picture.ts'
import { cueInputs, mixAudio, type CompositionAudio } from './mix-audio.ts'

interface LayerBase {
  source: string
  opacity?: number | undefined
  /** Second of the output at which the layer begins. */
  startSec?: number | undefined
}

export interface FacecamLayer extends LayerBase, FacecamPlace {
  kind: 'facecam'
  /** Second of the camera's file at which the clip begins. */
  inSec?: number | undefined
  /** When the camera is to be seen; always, when not given. */
  shows?: readonly TrimSection[] | undefined
}

interface OverlayVideoLayer extends LayerBase {
  kind: 'overlay-video'
  /** The video is transparent in places. */
  alpha?: boolean | undefined
  /**
   * The frame rate, if it is that of the input, too. Each frame is then laid over exactly the one that it was made for.
   */
  fps?: number | undefined
}

export interface CaptionsLayer extends LayerBase {
  kind: 'captions'
  /** The captions are drawn just below layers of this kind. */
  under?: 'facecam' | 'overlay-video' | undefined
  /** The source is a transparent film of them, and not their text. */
  isFilm?: boolean | undefined
}

export type CompositionLayer = FacecamLayer | OverlayVideoLayer | CaptionsLayer

/** With what is known of the input's picture: else it counts as usual high definition. */
interface CompositionEncode extends Size, BaseFit, Partial<PictureFacts> {
  preset?: string | undefined
  crf?: number | undefined
  gopFrames?: number | undefined
  /** A game beside it needs the other processors. */
  mostThreads?: number | undefined
}

/** One run of ffmpeg that draws layers over a clip. */
export interface CompositionJob {
  input: string
  output: string
  /** The stretch of the input to use. */
  inputWindow?: FilmStretch | undefined
  layers: readonly CompositionLayer[]
  audio: CompositionAudio
  encode: CompositionEncode
}

/** For renders that are kept and shown, not only looked at. */
export const HIGH_QUALITY_ENCODE = { preset: 'medium', crf: 17 } as const

const LAYER_ORDER = { facecam: 0, 'overlay-video': 1, captions: 2 } as const
/**
 * Converts high dynamic range: normal white stays white, and everything brighter is dimmed. Whole numbers cut off what
 * the usual colours can't show, or older tools would darken it.
 */
const USUAL_RANGE = [
  'zscale=t=linear:npl=203,format=gbrpf32le,zscale=p=bt709',
  'tonemap=mobius:desat=0,zscale=t=bt709,format=gbrp16le,zscale=m=bt709:r=tv,format=yuv420p',
].join()
/** A clip needn't say how it stores its colours, but what is laid over it must agree with it. */
const inColorsOf = (frame: Frame) => `setparams=colorspace=${frame.colors},scale=${colorsOf(frame)},format=yuv420p`
const CAMERA_FRAME_SEC = 1 / 30
/** The camera may end a little before the clip. Once frames are moved in time, the tool no longer knows their rate. */
const HELD_AT_END = 'tpad=stop_mode=clone:stop_duration=1'
/** Asks for a time slightly beside the frame's own, as the tool might otherwise take its neighbour. */
const ROUNDING_SEC = 0.0005

const rankOf = (layer: CompositionLayer) =>
  layer.kind === 'captions' && layer.under ? LAYER_ORDER[layer.under] - 0.5 : LAYER_ORDER[layer.kind]

/** Turns a job into ffmpeg's arguments; a job that cannot be drawn fails with a `CompositionError`. */
export function buildCompositionArgs(job: CompositionJob): string[] {
  const { encode, layers, audio } = job
  const { isHdr = false, colors = 'bt709' } = encode
  const frame: Frame = {
    width: evenPixels(encode.width, 'encode.width'),
    height: evenPixels(encode.height, 'encode.height'),
    colors: isHdr ? 'bt709' : colors,
  }
  const input = requirePath(job.input, 'composition')
  const output = requirePath(job.output, 'composition')

  // Without this option, all filters would restart when the recording changes its size, and lose frames of the layers.
  const inputs = [[...argList`-reinit_filter 0`, ...inputWindowArgs(job), '-i', input]]
  const addInput = (...args: string[]) => inputs.push(args) - 1
  const inputOfLayer = new Map<CompositionLayer, number>()
  // A film may leave out frames while its picture stands still, but what is laid over it goes on moving.
  const rate = job.inputWindow ?? (encode.fps ? { frameSec: 1 / encode.fps } : undefined)
  const steps = basePicture(frame, encode, rate && steadyFrames(rate))
  steps.push(`[base]${isHdr ? USUAL_RANGE : inColorsOf(frame)}[usual]`)
  let running = 'usual'
  for (const [index, layer] of layers.toSorted((a, b) => rankOf(a) - rankOf(b)).entries()) {
    const number = index + 1
    requirePath(layer.source, layer.kind)
    if (layer.kind === 'captions' && !layer.isFilm)
      steps.push(`[${running}]subtitles=filename=${escapePath(layer.source)}[v${number}]`)
    else {
      const layerInput = addInput(...readerOf(layer), '-i', layer.source)
      inputOfLayer.set(layer, layerInput)
      const drawn =
        layer.kind === 'facecam'
          ? facecamSteps(layer, frame, layerInput, number, (image) => addInput('-i', image))
          : layer.kind === 'captions'
            ? captionFilmSteps(frame, layerInput, number)
            : overlayVideoSteps(layer, frame, layerInput, number)
      steps.push(...drawn.steps, `[${running}][l${number}]${overlay(drawn.position, layer)}[v${number}]`)
    }
    running = `v${number}`
  }
  steps.push(`[${running}]format=yuv420p[vout]`)

  const cues = cueInputs(audio, inputs.length)
  const sound = mixAudio(audio, { layers, inputs: inputOfLayer }, cues.sounds)
  const { preset = 'veryfast', crf = 20, gopFrames = 60, mostThreads } = encode
  const { startSec = 0, endSec } = job.inputWindow ?? {}
  return [
    '-y',
    ...inputs.flat(),
    ...cues.args,
    ...(mostThreads ? ['-filter_complex_threads', '1'] : []),
    '-filter_complex',
    [...steps, ...sound.steps].join(';'),
    '-map',
    '[vout]',
    ...sound.args,
    ...(mostThreads ? ['-threads', String(mostThreads)] : []),
    ...(isWebVideo(output) ? WEB_PICTURE_CODEC : argList`-c:v libx264 -preset ${preset} -crf ${crf}`),
    ...argList`-colorspace ${frame.colors}`,
    ...(isHdr ? argList`-color_primaries bt709 -color_trc bt709` : []),
    ...argList`-g ${gopFrames} -keyint_min ${gopFrames}`,
    ...(endSec === undefined ? [] : argList`-t ${decimal(endSec - startSec, 6)}`),
    ...argList`-movflags +faststart ${output}`,
  ]
}

function inputWindowArgs({ inputWindow, audio }: CompositionJob) {
  if (!inputWindow) return []
  const { startSec, endSec, earlySec, leadSec } = inputWindow
  if (!Number.isFinite(startSec) || !Number.isFinite(endSec) || startSec < 0 || endSec <= startSec)
    throw new CompositionError(`inputWindow must be a non-empty stretch of the input, got ${startSec}..${endSec}`)
  if (audio.mode === 'copy')
    throw new CompositionError(
      "inputWindow requires audio.mode 'encode' or 'mute' — a stream copy cannot start mid-packet",
    )
  return readFrom(startSec + earlySec - ROUNDING_SEC, leadSec)
}

/** A path inside a filter is read twice: as one of the filter's options, and before that as a part of the graph. */
function escapePath(path: string) {
  return toNamespacedPath(path)
    .replaceAll(/[\\':]/g, String.raw`\$&`)
    .replaceAll(/[\\',;[\]]/g, String.raw`\$&`)
}

/** How a layer's file is to be read, where the tool would not find out. */
function readerOf(layer: CompositionLayer): string[] {
  if (layer.kind === 'captions') return ['-f', 'apng']
  return layer.kind === 'overlay-video' && layer.alpha ? ['-c:v', 'libvpx-vp9'] : []
}

const opacityStep = ({ opacity = 1 }: LayerBase) =>
  opacity === 1 ? '' : `,format=yuva420p,lutyuv=a=val*${decimal(share(opacity, 'layer opacity'))}`

/**
 * Times in these files are rounded to milliseconds, so a frame might come just too late. Half a frame earlier, none
 * does.
 */
const filmStart = ({ startSec = 0, fps }: OverlayVideoLayer) =>
  fps ? (Math.round(startSec * fps) - 0.5) / fps : startSec

function overlayVideoSteps(layer: OverlayVideoLayer, frame: Frame, input: number, number: number) {
  const startSec = filmStart(layer)
  const hold = layer.fps ? ',tpad=stop=1:stop_mode=clone' : '' // else the last frame would disappear at once
  const start = startSec === 0 ? '' : `,setpts=PTS-STARTPTS+(${decimal(startSec)})/TB`
  const picture = `scale=${frame.width}:${frame.height}:in_color_matrix=bt709:${colorsOf(frame)}`
  return {
    steps: [`[${input}:v]${picture}${opacityStep(layer)}${hold}${start}[l${number}]`],
    position: 'x=0:y=0:format=auto',
  }
}

function captionFilmSteps(frame: Frame, input: number, number: number) {
  const timing = `setpts=PTS-${decimal(EMPTY_START_SEC)}/TB`
  const picture = `scale=${colorsOf(frame)},format=yuva420p`
  return { steps: [`[${input}:v]${timing},${picture}[l${number}]`], position: 'x=0:y=0' }
}

function facecamSteps(
  layer: FacecamLayer,
  frame: Frame,
  input: number,
  number: number,
  addImage: (path: string) => number,
) {
  const { startSec = 0, inSec = 0 } = layer
  const { scale, position, size } = placeFacecam(layer, frame)
  const picture = `${facecamCrop(layer.crop)}${scale}`
  const start =
    startSec > 0 ? `,setpts=PTS${inSec > 0 ? '' : '-STARTPTS'}+${decimal(startSec - ROUNDING_SEC, 6)}/TB` : ''
  const timing = `${opacityStep(layer)}${start}`

  const border = size && borderShape(layer.border, size)
  if (!size || !border)
    return { steps: [`[${input}:v]${HELD_AT_END},${skipTo(inSec)}${picture}${timing}[l${number}]`], position }
  const prefix = `fc${number}`
  const imageInput = border.image === undefined ? undefined : addImage(border.image)
  const drawn = drawBorder(border, { ...frame, ...size }, prefix, `${prefix}s`, imageInput)
  return {
    steps: [
      `[${input}:v]${HELD_AT_END},${picture}[${prefix}s]`,
      ...drawn.steps,
      `[${drawn.label}]${skipTo(inSec)}${timing.slice(1) || 'null'}[l${number}]`,
    ],
    position,
  }
}

/** Reads from one frame earlier, so that there is a picture at time zero. */
function skipTo(inSec: number) {
  if (inSec <= 0) return ''
  const from = Math.max(0, Math.floor((inSec - CAMERA_FRAME_SEC) * 1000) / 1000)
  return `trim=start=${decimal(from)},setpts=PTS-${decimal(inSec + ROUNDING_SEC, 6)}/TB,`
}

function overlay(position: string, layer: CompositionLayer) {
  const startSec = layer.kind === 'overlay-video' ? filmStart(layer) : (layer.startSec ?? 0)
  const conditions = startSec > 0 ? [`gte(t,${decimal(startSec - ROUNDING_SEC, 6)})`] : []
  if (layer.kind === 'facecam' && layer.shows) conditions.push(showsCondition(layer.shows))
  const enable = conditions.length > 0 ? `:enable='${conditions.join('*')}'` : ''
  return `overlay=${position}${enable}:eof_action=pass`
}

function showsCondition(shows: readonly TrimSection[]) {
  const windows = shows.map(({ startSec, endSec }) => `between(t,${decimal(startSec)},${decimal(endSec)})`)
  return windows.length > 1 ? `(${windows.join('+')})` : (windows[0] ?? '0')
}
