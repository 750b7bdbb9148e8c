/*
 * Runs the sound models inside a worker thread. Each message names a model file, a kind of
 * question and the samples; the session for that file is loaded or reused, the matching function
 * runs it, and one message goes back under the same id. Sessions live as long as the thread, so
 * ending the thread is what frees them.
 */
import { parentPort } from 'node:worker_threads'
import onnx, { type InferenceSession } from 'onnxruntime-node'
import { messageOf } from '../../../shared/message-of.ts'
import { loadModel } from '../../media/listening/run-model.ts'
import { soundScoresOf, type SoundScores } from './sound-scores.ts'

interface Answers {
  classify: SoundScores
  /** How surely somebody laughs, 0 to 1. */
  laughter: number
}

/** The samples are those of one channel, 16,000 a second. */
export interface SocialQuestion<Kind extends keyof Answers = keyof Answers> {
  kind: Kind
  modelPath: string
  samples: Float32Array
}
export type SocialAnswer<Kind extends keyof Answers = keyof Answers> = Answers[Kind]

export type ToSocialWorker = SocialQuestion & { id: number }
/**
 * Errors travel as text, and the asking side makes an Error of it again.
 */
export type FromSocialWorker = { id: number } & ({ ok: true; result: SocialAnswer } | { ok: false; error: string })

/** The laughter model listens to four seconds at a time, every two seconds. */
const ROW_SAMPLES = 64_000
const ROW_STEP = 32_000

/**
 * Holds promises, so questions that arrive during a load wait for it instead of loading the model
 * twice.
 */
const sessions = new Map<string, Promise<InferenceSession>>()

function sessionOf(path: string) {
  const session = sessions.get(path) ?? loadModel(path)
  sessions.set(path, session)
  return session
}

/** Where each row starts; a last one ends with the sound. */
export function rowStarts(sampleCount: number): number[] {
  // 100,000 samples give 0 and 32,000, then 36,000 so that the end is heard too. Anything up to
  // 64,000 gives a single row at 0.
  const lastStart = Math.max(0, sampleCount - ROW_SAMPLES)
  const starts = Array.from({ length: Math.floor(lastStart / ROW_STEP) + 1 }, (_, row) => row * ROW_STEP)
  return starts.at(-1) === lastStart ? starts : [...starts, lastStart]
}

async function classify(session: InferenceSession, samples: Float32Array): Promise<SoundScores> {
  const answers = await session.run({ waveform: new onnx.Tensor('float32', samples, [samples.length]) })
  return soundScoresOf(answers[session.outputNames[0] ?? '']?.data as Float32Array)
}

async function findLaughter(session: InferenceSession, samples: Float32Array): Promise<number> {
  const starts = rowStarts(samples.length)
  // Starts out as zeros, so a sound shorter than a row is followed by silence.
  const rows = new Float32Array(starts.length * ROW_SAMPLES)
  for (const [row, start] of starts.entries()) rows.set(samples.subarray(start, start + ROW_SAMPLES), row * ROW_SAMPLES)
  // Only a single row can be partly filled, so one count fits all rows: 48,000 samples give one
  // row with 48,000 valid. An int64 tensor takes BigInts.
  const valid = BigInt64Array.from(starts, () => BigInt(Math.min(samples.length, ROW_SAMPLES)))
  const answers = await session.run({
    waveform: new onnx.Tensor('float32', rows, [starts.length, ROW_SAMPLES]),
    n_valid: new onnx.Tensor('int64', valid, [starts.length]),
  })
  // One row with a laugh is enough for the whole clip.
  return Math.max(...(answers['clip_prob']?.data as Float32Array))
}

async function answer({ id, kind, modelPath, samples }: ToSocialWorker): Promise<FromSocialWorker> {
  try {
    const session = await sessionOf(modelPath)
    const result = await (kind === 'classify' ? classify(session, samples) : findLaughter(session, samples))
    return { id, ok: true, result }
  } catch (error) {
    // A failed load or run becomes an answer too, so the asker isn't left waiting.
    return { id, ok: false, error: messageOf(error) }
  }
}

// Questions are not queued here: a later one can be answered first, which is why the id goes back
// with it. Outside a worker `parentPort` is null, and importing `rowStarts` from there has no
// effect on messages.
parentPort?.on('message', async (question: ToSocialWorker) => parentPort?.postMessage(await answer(question)))
