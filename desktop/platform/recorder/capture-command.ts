import { argList } from '../../media/tool/arg-list.ts'
import type { AudioSource, CaptureSettings } from '../game-platform.ts'
import { pictureInput, type PictureSource } from './picture-source.ts'
import type { ToolFeatures } from './tool-features.ts'

const FIRST_TRACK = 1
const TRACKS = [1, 2, 4, 8, 16, 32]
/** Raw pictures wait here when the encoder is late; each is several megabytes. */
const PICTURE_QUEUE = 16
const SOUND_QUEUE = 512
const SOUND_RATE = 48_000

export interface CaptureOptions {
  picture: PictureSource
  /** The recording's own size. */
  canvas: { width: number; height: number }
  /** The wall-clock time at which this run of the tool begins; earlier pictures are left out. */
  epochMs: number
  /** Where on the stream's clock that is. */
  streamStartMs: number
  settings: CaptureSettings
  /** The mask of the tracks that the recording gets. */
  trackMask: number
  features: ToolFeatures
}

/** The media tool's arguments for one recording to its standard output. */
export function captureArguments(options: CaptureOptions): string[] {
  const { picture, canvas, epochMs, streamStartMs, settings, trackMask, features } = options
  const { videoSettings, audioSettings, videoEncoderSettings } = settings
  const sources = features.pulse ? [...(audioSettings.outputs ?? []), ...(audioSettings.inputs ?? [])] : []
  const tracks = TRACKS.filter((track) => trackMask & track)
    .map((track) => sources.filter((source) => (source.tracks ?? FIRST_TRACK) & track))
    .filter((heard, index) => heard.length > 0 || index === 0)

  // One clock for all inputs: each stamps what it reads with the wall-clock time.
  const sinceEpoch = `PTS-${(epochMs / 1000).toFixed(3)}/TB`
  const filters = [`[0:v]setpts=${sinceEpoch},${fitPicture(canvas)},format=yuv420p[picture]`]
  for (const [index, source] of sources.entries()) {
    const copies = tracks.flatMap((heard, track) => (heard.includes(source) ? [`[s${index}t${track}]`] : []))
    const level = `asetpts=${sinceEpoch},aresample=async=1:first_pts=0,volume=${source.volume ?? 1}`
    filters.push(`[${index + 1}:a]${level},asplit=${copies.length}${copies.join('')}`)
  }
  for (const [track, heard] of tracks.entries()) {
    const voices = heard.map((source) => `[s${sources.indexOf(source)}t${track}]`).join('')
    if (heard.length === 0) filters.push(`anullsrc=r=${SOUND_RATE}:cl=stereo[track${track}]`)
    else filters.push(`${voices}amix=inputs=${heard.length}:normalize=0[track${track}]`)
  }

  const frameRate = videoSettings.fps
  return [
    argList`-hide_banner -loglevel error -nostats -progress pipe:2 -copyts`,
    quickInput(PICTURE_QUEUE),
    pictureInput(picture, frameRate),
    ...sources.map(soundInput),
    argList`-filter_complex ${filters.join(';')} -map [picture]`,
    ...tracks.map((_, track) => argList`-map [track${track}]`),
    argList`-r ${frameRate} ${features.frameRateMode} cfr`,
    encoderArguments(videoEncoderSettings, frameRate, features),
    argList`-c:a aac -b:a 160k -ar ${SOUND_RATE} -ac 2`,
    // A sound device that falls silent must not hold up the picture for long.
    argList`-muxdelay 0 -muxpreload 0 -flush_packets 1 -max_interleave_delta 1000000`,
    argList`-output_ts_offset ${streamStartMs / 1000} -mpegts_flags +initial_discontinuity -f mpegts pipe:1`,
  ].flat()
}

/** Without these the tool reads ahead for a second before it begins. */
const quickInput = (queue: number) => argList`-probesize 32 -analyzeduration 0 -thread_queue_size ${queue}`

const soundInput = ({ id }: AudioSource) => [
  ...quickInput(SOUND_QUEUE),
  ...argList`-f pulse -sample_rate ${SOUND_RATE} -channels 2 -fragment_size 3840 -i ${id}`,
]

/** Whatever size a window takes on, its recording keeps the size that it began with. */
function fitPicture({ width, height }: CaptureOptions['canvas']) {
  const size = `${even(width)}:${even(height)}`
  return `scale=${size}:force_original_aspect_ratio=decrease:flags=fast_bilinear,pad=${size}:(ow-iw)/2:(oh-ih)/2`
}

export const even = (length: number) => Math.max(2, Math.floor(length / 2) * 2)

function encoderArguments(
  { type, bitrate = 8_000, keyint_sec: keyframeSeconds = 1, preset }: CaptureSettings['videoEncoderSettings'],
  frameRate: number,
  { encoders }: ToolFeatures,
) {
  const codec = encoders.find((encoder) => encoder.type === type)?.codec ?? 'libx264'
  const interval = Math.round(keyframeSeconds * frameRate)
  const limits = argList`-maxrate ${bitrate}k -bufsize ${bitrate * 2}k -g ${interval}`
  const chosenPreset = typeof preset === 'string' ? argList`-preset ${preset}` : []
  if (codec !== 'libx264') return [...argList`-c:v ${codec} -b:v ${bitrate}k`, ...chosenPreset, ...limits]
  // An even quality: a calm picture takes a fraction of the bitrate, and of the processor.
  const quality = argList`-tune zerolatency -crf 23 -keyint_min ${interval} -sc_threshold 0`
  return [...argList`-c:v libx264 -preset veryfast`, ...chosenPreset, ...quality, ...limits]
}
