import { fileURLToPath } from 'node:url'
import type { Worker } from 'node:worker_threads'
import type { ListeningModels } from '../../media/listening/listening-models.ts'
import { createSocialModelDownloader } from '../../media/listening/social-models.ts'
import { endThread, startThread } from '../../processes/node-command.ts'
import type { FromSocialWorker, SocialAnswer, SocialQuestion, ToSocialWorker } from './social-worker.ts'

type Ask<Kind extends SocialQuestion['kind']> = (samples: Float32Array) => Promise<SocialAnswer<Kind>>

/** The models that hear what people do, in a thread of their own. */
export interface SocialClassifier {
  /** Whether this build has a model to begin with. */
  isOffered(): boolean
  /** Whether it also has one that knows laughter best. */
  confirmsLaughter(): boolean
  /** Fetches what is missing; `onStage` is told of each model that is there. */
  ensureModels(onStage: () => void, onFailure: (error: unknown) => void): void
  /** Tells sounds apart; nothing while its model is missing. */
  classifier(): Promise<Ask<'classify'> | undefined>
  /** Knows laughter best; nothing while its model is missing. */
  laughterModel(): Promise<Ask<'laughter'> | undefined>
  /** Gives back the models' memory until one of them is asked again. */
  release(): void
  stop(): void
}

const workerScript = fileURLToPath(new URL('social-worker.ts', import.meta.url))

interface Waiting {
  resolve: (answer: SocialAnswer) => void
  reject: (error: Error) => void
}

/** Asks a thread of its own, until that ends. */
function startSocialWorker(onEnd: () => void) {
  const worker: Worker = startThread(workerScript)
  const waiting = new Map<number, Waiting>()
  let questions = 0

  function end(error: Error) {
    onEnd()
    for (const { reject } of waiting.values()) reject(error)
    waiting.clear()
  }
  worker.on('error', end)
  worker.on('exit', (code) => end(new Error(`model worker exited ${code}`)))
  worker.on('message', (message: FromSocialWorker) => {
    const asked = waiting.get(message.id)
    waiting.delete(message.id)
    if (message.ok) asked?.resolve(message.result)
    else asked?.reject(new Error(message.error))
  })

  return {
    ask: <Kind extends SocialQuestion['kind']>(question: SocialQuestion<Kind>) =>
      new Promise<SocialAnswer<Kind>>((resolve, reject) => {
        questions++
        waiting.set(questions, { resolve: resolve as Waiting['resolve'], reject })
        const samples = question.samples.slice()
        worker.postMessage({ ...question, id: questions, samples } satisfies ToSocialWorker, [samples.buffer])
      }),
    end: () => void endThread(worker),
  }
}

export function createSocialClassifier(models: ListeningModels): SocialClassifier {
  const downloader = createSocialModelDownloader(models, (message) => console.log(`[vod social] ${message}`))
  let worker: ReturnType<typeof startSocialWorker> | undefined

  function runningWorker() {
    if (worker) return worker
    const started = startSocialWorker(() => {
      if (worker === started) worker = undefined
    })
    worker = started
    return started
  }

  async function modelFor<Kind extends SocialQuestion['kind']>(kind: Kind, name: 'classifier' | 'laughter') {
    if (!(await models.verify(name))) return undefined
    const modelPath = models.pathOf(name)
    return (samples: Float32Array) => runningWorker().ask({ kind, modelPath, samples })
  }

  function release() {
    worker?.end()
    worker = undefined
  }

  return {
    isOffered: () => models.isNamed('classifier'),
    confirmsLaughter: () => models.isNamed('laughter'),
    ensureModels: downloader.ensure,
    classifier: () => modelFor('classify', 'classifier'),
    laughterModel: () => modelFor('laughter', 'laughter'),
    release,
    stop() {
      downloader.stop()
      release()
    },
  }
}
