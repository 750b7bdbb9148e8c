import { once } from 'node:events'
import { fileURLToPath } from 'node:url'
import { decodeMonoPcm } from '../media/sound/decode-pcm.ts'
import { startThread } from '../processes/node-command.ts'
import type { LagAnswer, LagQuestion } from './lag-worker.ts'
import { type CameraSegment, type CutPlan, planFacecamCut } from './plan-cut.ts'

/** A clip that the camera is to be laid beside, by the clock of the recorder. */
export interface ClipTime {
  clipPath: string
  clipStartMs: number
  clipEndMs: number
  /** The stream that holds the player's microphone alone. */
  micStreamIndex?: number | undefined
}

/** How much later the camera's clock says what the recorder's says; else why that cannot be told. */
export type ClockError =
  | { shiftMs: number; confidence: number }
  | { reason: 'no-footage' | 'no-audio' | 'no-match' | 'out-of-range' }

const SAMPLE_RATE = 8000
/** A voice in the last minute tells enough. */
const LISTENED_SEC = 60
/** The clocks of one machine differ by less. */
const MAX_ERROR_MS = 3000
const LAG_ROOM_SEC = 0.25

/** Compares the two clocks by the player's voice, which both the clip and the camera have heard. */
export async function measureCameraClockError(
  ffmpegPath: string,
  segments: readonly CameraSegment[],
  clip: ClipTime,
): Promise<ClockError> {
  const { clipStartMs, clipEndMs } = clip
  const fromSec = Math.max(0, (clipEndMs - clipStartMs) / 1000 - LISTENED_SEC)
  const plan = planFacecamCut({
    segments,
    clipStartMs: clipStartMs + fromSec * 1000 - MAX_ERROR_MS,
    clipEndMs: clipEndMs + MAX_ERROR_MS,
  })
  if (!plan) return { reason: 'no-footage' }

  let voices: [clip: Float32Array, camera: Float32Array]
  try {
    voices = await Promise.all([clipVoice(ffmpegPath, clip, fromSec), cameraVoice(ffmpegPath, plan)])
  } catch (error) {
    console.warn('[facecam] could not decode the audio to place the camera by', error)
    return { reason: 'no-audio' }
  }
  const expectedSec = MAX_ERROR_MS / 1000 - plan.offsetSec
  const maxLagSec = Math.abs(expectedSec) + MAX_ERROR_MS / 1000 + LAG_ROOM_SEC
  const lag = await findLag(...voices, SAMPLE_RATE, maxLagSec)
  if (!lag) return { reason: 'no-match' }
  const shiftMs = Math.round((lag.lagSec - expectedSec) * 1000)
  return Math.abs(shiftMs) < MAX_ERROR_MS ? { shiftMs, confidence: lag.confidence } : { reason: 'out-of-range' }
}

const lagWorker = fileURLToPath(new URL('lag-worker.ts', import.meta.url))

/** Compares voices in a thread of its own: a minute of them would hold up keys and windows for half a second. */
async function findLag(...question: LagQuestion): Promise<LagAnswer> {
  const worker = startThread(lagWorker)
  worker.postMessage(question, [])
  const [answer] = (await once(worker, 'message')) as [LagAnswer]
  return answer
}

function clipVoice(ffmpegPath: string, { clipPath, micStreamIndex }: ClipTime, fromSec: number) {
  const stream = micStreamIndex === undefined ? '0:a:0' : `0:${micStreamIndex}`
  const input = ['-ss', fromSec.toFixed(3), '-i', clipPath, '-map', stream]
  return decodeMonoPcm(ffmpegPath, input, { sampleRate: SAMPLE_RATE, maxSeconds: LISTENED_SEC })
}

const samplesIn = (sec: number) => Math.round(sec * SAMPLE_RATE)

async function cameraVoice(ffmpegPath: string, { parts, durationSec }: CutPlan) {
  const voice = new Float32Array(samplesIn(durationSec))
  let position = 0
  for (const part of parts) {
    const maxSeconds = part.inSec + part.durationSec + 1
    const heard = await decodeMonoPcm(ffmpegPath, ['-i', part.file], { sampleRate: SAMPLE_RATE, maxSeconds })
    const from = samplesIn(part.inSec)
    const length = Math.min(samplesIn(part.durationSec), voice.length - position)
    voice.set(heard.subarray(from, from + length), position)
    position += length
  }
  return voice
}
