import { rm } from 'node:fs/promises'
import { moveFile } from '../../files/move-file.ts'
import { workFileOf } from '../../files/video-names.ts'
import { FILL_GAPS, WAIT_FOR_SOUND } from '../clips/clip-jobs.ts'
import { argList } from '../tool/arg-list.ts'
import { audioStreams, probeStreams, type ProbeResult } from '../tool/probe-streams.ts'
import { type JobControls, runJob, runTransformJob } from '../tool/run-ffmpeg.ts'
import { LIMITER } from './limiter.ts'
import { micSuppressStream } from './mic-suppressor.ts'

/** The stream numbers of a clip with the game and microphone mixed, and the microphone alone. */
export interface MicTracks {
  mixIndex: number
  micIndex: number
}

export interface MicChange {
  /** Change of the microphone's gain in the mix. */
  delta: number
  /** The gain that it has then; at 0 the voice is taken out rather than turned down. */
  gain: number
  /** Where the clip's record says the microphone is. */
  micStreamIndex?: number | undefined
}

const MAX_GAIN = 2
const GAIN_STEPS_PER_UNIT = 20
const MIN_DELTA = 0.001
const UNKNOWN_LENGTH_SEC = 600
const SAMPLE_RATE = 48_000

/** A microphone gain as it is kept: 0 to 2 in steps of 0.05. */
export const micGain = (value: unknown) =>
  typeof value === 'number' && Number.isFinite(value)
    ? Math.round(Math.min(MAX_GAIN, Math.max(0, value)) * GAIN_STEPS_PER_UNIT) / GAIN_STEPS_PER_UNIT
    : undefined

export const gainDelta = (from: number, to: number) => Math.round((to - from) * 10_000) / 10_000

export const isAudibleDelta = (delta: number | undefined): delta is number =>
  delta !== undefined && Math.abs(delta) >= MIN_DELTA

/** Only a clip of exactly two sound streams has its microphone apart. */
export function micTracks(probe: ProbeResult | undefined, micStreamIndex?: number): MicTracks | undefined {
  const [mix, mic, ...others] = probe ? audioStreams(probe) : []
  if (!mix || !mic || others.length > 0) return undefined
  if (micStreamIndex !== undefined && mic.index !== micStreamIndex) return undefined
  return { mixIndex: mix.index, micIndex: mic.index }
}

function checkDelta(delta: number) {
  if (!Number.isFinite(delta) || !isAudibleDelta(delta)) throw new Error('a mic remix needs a non-zero delta')
}

/**
 * Adds the microphone to the mix, or subtracts it, by the delta. Its own stream stays as it is. If the microphone was
 * switched on during the game, that stream begins late, and is filled up with silence: otherwise the tool would drop
 * all sound before it.
 */
function micRemixArgs(input: string, output: string, { mixIndex, micIndex }: MicTracks, delta: number) {
  checkDelta(delta)
  const doubled = Math.round(2 * delta * 10_000) / 10_000 // mixing two sounds halves each of them
  const graph = [
    `[0:${mixIndex}]${FILL_GAPS},volume=2[mix]`,
    `[0:${micIndex}]${FILL_GAPS},volume=${doubled},apad[mic]`,
    `[mix][mic]amix=inputs=2:duration=first:dropout_transition=0${delta > 0 ? `,${LIMITER}` : ''}[aout]`,
  ]
  return [
    ...argList`-y -i ${input} -filter_complex ${graph.join(';')} -map 0:v? -map [aout] -map 0:${micIndex}`,
    ...argList`-c:v copy -c:a:0 aac -b:a:0 192k -c:a:1 copy`,
    ...WAIT_FOR_SOUND,
    ...argList`-movflags +faststart ${output}`,
  ]
}

/** Both tracks as one raw stream of four channels. */
function decodeTracksArgs(input: string, { mixIndex, micIndex }: MicTracks) {
  const format = `${FILL_GAPS},aresample=${SAMPLE_RATE},aformat=sample_fmts=flt:channel_layouts=stereo`
  const graph = `[0:${mixIndex}]${format}[mix];[0:${micIndex}]${format},apad[mic];[mix][mic]amerge=inputs=2[both]`
  return argList`-i ${input} -filter_complex ${graph} -map [both] -f f32le pipe:1`
}

const encodeMixArgs = (input: string, output: string, { micIndex }: MicTracks) =>
  argList`-y -i ${input} -f f32le -ar ${SAMPLE_RATE} -ac 2 -i pipe:0 -map 0:v? -map 1:a -map 0:${micIndex}
    -c:v copy -c:a:0 aac -b:a:0 192k -c:a:1 copy -movflags +faststart ${output}`

/** Writes a copy of a clip in which the microphone is louder, quieter or gone. */
export async function remixMic(
  ffmpegPath: string,
  { input, output, delta, gain, micStreamIndex }: MicChange & { input: string; output: string },
  controls: JobControls = {},
): Promise<void> {
  const probe = await probeStreams(ffmpegPath, input)
  const tracks = micTracks(probe, micStreamIndex)
  if (!tracks) throw new Error('the clip has no isolated mic track to remix')
  checkDelta(delta)
  const durationSec = probe?.durationSec
  const timeoutMs = Math.max(60_000, Math.ceil(durationSec ?? UNKNOWN_LENGTH_SEC) * 1000)

  if (gain === 0) {
    const job = {
      decodeArgs: decodeTracksArgs(input, tracks),
      transform: micSuppressStream(delta),
      encodeArgs: encodeMixArgs(input, output, tracks),
      timeoutMs,
      label: 'mic-suppress',
    }
    await runTransformJob(ffmpegPath, job, controls.signal)
    controls.onProgress?.(1)
  } else {
    const args = micRemixArgs(input, output, tracks, delta)
    await runJob(ffmpegPath, { args, timeoutMs, label: 'mic-remix', durationSec }, controls)
  }
}

export interface WorkFileGain {
  path: string
  delta?: number | undefined
  gain?: number | undefined
}

/** Changes the microphone of a work file in place. Without an audible change there is nothing to do. */
export async function applyMicGain(
  ffmpegPath: string,
  { path, delta, gain = 1 }: WorkFileGain,
  controls: JobControls = {},
): Promise<void> {
  if (!isAudibleDelta(delta)) return
  const output = workFileOf(path, '.mic')
  try {
    await remixMic(ffmpegPath, { input: path, output, delta, gain }, controls)
    await moveFile(output, path)
  } catch (error) {
    await rm(output, { force: true })
    throw error
  }
}
