/*
 * Starts the worker that listens, and turns its messages into calls of the listeners. The paths of
 * the models are posted before the caller gets the thread, so `load` comes ahead of any sound.
 * After `stop` no listener is called any more, whatever the worker still sends.
 */
import { fileURLToPath } from 'node:url'
import { messageOf } from '../../shared/message-of.ts'
import type { ListeningModels } from '../media/listening/listening-models.ts'
import { endThread, startThread } from '../processes/node-command.ts'
import type { FromPhraseWorker, ToPhraseWorker } from './phrase-worker.ts'

export interface PhraseThread {
  /** 16-bit samples, 16,000 a second. They are handed over, so the caller has them no longer. */
  audio(samples: Int16Array): void
  stop(): void
}

export interface PhraseListeners {
  onReady(): void
  onDetected(score: number): void
  /** It hears nothing any more. */
  onError(message: string): void
}

const script = fileURLToPath(new URL('phrase-worker.ts', import.meta.url))

/** Listens for the phrase in a thread of its own. */
export function startPhraseThread(
  { pathOf }: Pick<ListeningModels, 'pathOf'>,
  { onReady, onDetected, onError }: PhraseListeners,
): PhraseThread {
  const worker = startThread(script)
  let isStopped = false
  const fail = (message: string) => {
    if (!isStopped) onError(message)
  }
  const post = (message: ToPhraseWorker, handedOver: readonly ArrayBuffer[] = []) =>
    worker.postMessage(message, handedOver)

  worker.on('message', (message: FromPhraseWorker) => {
    if (isStopped) return
    if (message.type === 'ready') onReady()
    else if (message.type === 'detected') onDetected(message.score)
    else onError(message.error)
  })
  worker.on('error', (error) => fail(messageOf(error)))
  // Any exit that was not asked for is a failure, even with code 0. An uncaught error is followed
  // by an exit, so `onError` can come twice unless the caller stops the thread at the first.
  worker.on('exit', (code) => fail(`worker exited ${code}`))
  post({
    type: 'load',
    melspectrogramPath: pathOf('melspectrogram'),
    embeddingPath: pathOf('embedding'),
    modelPath: pathOf('phrase'),
  })

  return {
    // The whole buffer moves, also when `samples` shows only a part of it.
    audio: (samples) => post({ type: 'audio', samples }, [samples.buffer as ArrayBuffer]),
    stop() {
      // Set first, or the exit that follows would be reported as a failure.
      isStopped = true
      void endThread(worker)
    },
  }
}
