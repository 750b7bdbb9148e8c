/*
 * Runs the phrase detector inside the worker thread. A `load` message opens the three models; each
 * `audio` message joins a queue that one loop at a time works through, posting a message for each
 * hit. Sound that comes before the models are open stays queued until the next piece arrives after
 * that.
 */
import { parentPort } from 'node:worker_threads'
import onnx from 'onnxruntime-node'
import { messageOf } from '../../shared/message-of.ts'
import { loadModel } from '../media/listening/run-model.ts'
import { createPhraseDetector, type Model, type PhraseDetector } from './phrase-detector.ts'

export type ToPhraseWorker =
  | { type: 'load'; melspectrogramPath: string; embeddingPath: string; modelPath: string }
  | { type: 'audio'; samples: Int16Array }

export type FromPhraseWorker =
  | { type: 'ready' }
  | { type: 'detected'; score: number }
  | { type: 'error'; error: string }

/** One second. When the models fall behind, the oldest sound is left out. */
const MAX_WAITING_SAMPLES = 16_000

const waiting: Int16Array[] = []
let detector: PhraseDetector | undefined
let isHearing = false

const post = (message: FromPhraseWorker) => parentPort?.postMessage(message)

async function openModel(path: string, shape: readonly number[]): Promise<Model> {
  const session = await loadModel(path)
  // The names come from the model itself, so models that call their input and output otherwise
  // work too.
  const [input = '', output = ''] = [session.inputNames[0], session.outputNames[0]]
  return async (values) => {
    const answers = await session.run({ [input]: new onnx.Tensor('float32', values, shape) })
    return answers[output]?.data as Float32Array
  }
}

async function load({ melspectrogramPath, embeddingPath, modelPath }: ToPhraseWorker & { type: 'load' }) {
  const [melspectrogram, embedding, phrase] = await Promise.all([
    openModel(melspectrogramPath, [1, 1760]),
    openModel(embeddingPath, [1, 76, 32, 1]),
    openModel(modelPath, [1, 16, 96]),
  ])
  detector = createPhraseDetector({ melspectrogram, embedding, phrase })
  post({ type: 'ready' })
}

function take(samples: Int16Array) {
  waiting.push(samples)
  let count = waiting.reduce((sum, { length }) => sum + length, 0)
  // The newest piece stays even when it alone is longer. With pieces of 1280 samples, the
  // thirteenth makes 16,640, so the oldest goes and 15,360 remain.
  while (count > MAX_WAITING_SAMPLES && waiting.length > 1) count -= waiting.shift()?.length ?? 0
}

async function hearWaiting() {
  // The detector keeps its windows between calls, so two loops at once would mix up the sound. The
  // running loop also picks up what arrives meanwhile.
  if (!detector || isHearing) return
  isHearing = true
  try {
    for (let samples = waiting.shift(); samples; samples = waiting.shift())
      for (const score of await detector.hear(samples)) post({ type: 'detected', score })
  } finally {
    isHearing = false
  }
}

function fail(error: unknown) {
  // The detector is kept, so later sound is tried again.
  waiting.length = 0
  post({ type: 'error', error: messageOf(error) })
}

parentPort?.on('message', (message: ToPhraseWorker) => {
  if (message.type === 'load') {
    load(message).catch(fail)
    return
  }
  take(message.samples)
  hearWaiting().catch(fail)
})
