import { argList } from '../../media/tool/arg-list.ts'
import { FIRST_FURTHER_PIPE } from '../../processes/start-process.ts'
import type { AudioSource, CaptureSettings } from '../game-platform.ts'
import { SOUND_RATE, type SoundFormat } from './even-sound.ts'
import { type EncoderFeature, SOFTWARE_ENCODER, type ToolFeatures } from './tool-features.ts'

const FIRST_TRACK = 1
const TRACKS = [1, 2, 4, 8, 16, 32]
/** How many raw pictures may wait for the encoder. Each is several megabytes. */
const PICTURE_QUEUE = 16
const SOUND_QUEUE = 512

/** The time at which one run of the tool begins. What it records before that is left out. */
export interface RunStart {
  wallClockMs: number
  /** The same moment on the clock of the recording. */
  streamMs: number
}

/** The media tool's arguments to record a picture to its standard output; `input` opens that picture. */
export function pictureArguments(
  input: readonly string[],
  { videoSettings, videoEncoderSettings }: CaptureSettings,
  features: ToolFeatures,
  start: RunStart,
): string[] {
  const { fps, maxHeight } = videoSettings
  const encoder = features.encoders.find(({ type }) => type === videoEncoderSettings.type) ?? SOFTWARE_ENCODER
  return [
    ...commonArguments,
    ...quickInput(PICTURE_QUEUE),
    ...input,
    ...argList`-vf setpts=${since(start)},${fitPicture(maxHeight, encoder)} -r ${fps} ${features.frameRateMode} cfr`,
    ...encoderArguments(encoder, videoEncoderSettings, fps),
    ...streamOutput(start),
  ]
}

/** The same for sound, with the tracks of the mask. A pipe brings each source. */
export function soundArguments(
  sources: readonly AudioSource[],
  formats: readonly SoundFormat[],
  trackMask: number,
  start: RunStart,
): string[] {
  const tracks = TRACKS.filter((track) => trackMask & track)
    .map((track) => sources.filter((source) => (source.tracks ?? FIRST_TRACK) & track))
    .filter((heard) => heard.length > 0)

  const filters = sources.map((source, index) => {
    const copies = tracks.flatMap((heard, track) => (heard.includes(source) ? [`[s${index}t${track}]`] : []))
    const level = `asetpts=${since(start)},aresample=async=1:first_pts=0,volume=${source.volume ?? 1}`
    const sides = formats[index]?.channels === 1 ? ',pan=stereo|c0=c0|c1=c0' : '' // else the whole mix gets only one
    return `[${index}:a]${level}${sides},asplit=${copies.length}${copies.join('')}`
  })
  for (const [track, heard] of tracks.entries()) {
    const voices = heard.map((source) => `[s${sources.indexOf(source)}t${track}]`).join('')
    // Old tools always make a mix quieter by the number of its sounds.
    filters.push(`${voices}amix=inputs=${heard.length},volume=${heard.length}[track${track}]`)
  }
  return [
    ...commonArguments,
    ...formats.flatMap((format, place) => [...quickInput(SOUND_QUEUE), ...soundInput(format, place, start)]),
    ...argList`-filter_complex ${filters.join(';')}`,
    ...tracks.flatMap((_, track) => argList`-map [track${track}]`),
    // A sound device that falls silent must not hold up the others for long.
    ...argList`-c:a aac -aac_coder fast -b:a 160k -ar ${SOUND_RATE} -ac 2 -pes_payload_size 0 -max_interleave_delta 1000000`,
    ...streamOutput(start),
  ]
}

const commonArguments = argList`-hide_banner -loglevel error -nostats -progress pipe:2 -copyts`

const since = ({ wallClockMs }: RunStart) => `PTS-${(wallClockMs / 1000).toFixed(3)}/TB`

/** Without these the tool reads ahead for a second before it begins. */
const quickInput = (queue: number) => argList`-probesize 32 -analyzeduration 0 -thread_queue_size ${queue}`

const soundInput = ({ name, rate, channels }: SoundFormat, place: number, { wallClockMs }: RunStart) => [
  ...argList`-itsoffset ${wallClockMs / 1000} -f ${name} -ar ${rate} -ac ${channels}`,
  ...argList`-i pipe:${FIRST_FURTHER_PIPE + place}`,
]

const streamOutput = ({ streamMs }: RunStart) => [
  ...argList`-muxdelay 0 -muxpreload 0 -flush_packets 1 -output_ts_offset ${streamMs / 1000}`,
  ...argList`-mpegts_flags +initial_discontinuity -f mpegts pipe:1`,
]

/** Players take the colours of a picture for BT.709. */
function fitPicture(maxHeight: number | undefined, encoder: EncoderFeature) {
  const height = maxHeight ? `min(trunc(ih/2)*2,${maxHeight})` : 'trunc(ih/2)*2'
  return [
    `scale=w=-2:h='${height}':flags=bicubic:out_color_matrix=bt709:out_range=tv`,
    encoder === SOFTWARE_ENCODER ? 'format=yuv420p' : 'format=nv12', // all that some graphics cards take
    'setparams=range=tv:colorspace=bt709:color_primaries=bt709:color_trc=bt709',
  ].join()
}

function encoderArguments(
  encoder: EncoderFeature,
  { bitrate = 8_000, keyint_sec: keyframeSeconds = 1, preset }: CaptureSettings['videoEncoderSettings'],
  frameRate: number,
) {
  const interval = Math.round(keyframeSeconds * frameRate)
  const limits = argList`-maxrate ${bitrate}k -bufsize ${bitrate * 2}k -g ${interval}`
  const isKnown = typeof preset === 'string' && (encoder.presets?.includes(preset) ?? true)
  const chosenPreset = isKnown ? argList`-preset ${preset}` : []
  if (encoder !== SOFTWARE_ENCODER) {
    // Some cards write the stream's headers only once, at the beginning, which the buffer soon drops. So they are
    // repeated.
    const headers = argList`-bsf:v dump_extra=freq=keyframe`
    return [...encoder.codec, ...argList`-b:v ${bitrate}k`, ...chosenPreset, ...limits, ...headers]
  }
  // Constant quality instead of a constant bitrate: calm pictures then take far less space and processor time.
  const quality = argList`-crf 22 -keyint_min ${interval} -sc_threshold 0`
  // Looking three pictures ahead saves a fifth of the size; more would keep a new clip waiting for its end.
  const ahead = argList`-threads 2 -bf 1 -x264-params rc-lookahead=3:sync-lookahead=0`
  return [...encoder.codec, ...argList`-preset veryfast`, ...chosenPreset, ...quality, ...ahead, ...limits]
}
