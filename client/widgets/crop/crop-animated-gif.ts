import type { CropTask } from './animation-worker.ts'
import type { CropBox, SizeLimits } from './crop-box.ts'

/** Keeps an animation moving. Nothing for all other pictures, which are cut as they stand. */
export async function cropAnimatedGif(
  file: File,
  box: CropBox,
  limits: SizeLimits,
  signal: AbortSignal,
): Promise<Blob | undefined> {
  if (file.type !== 'image/gif') return undefined
  const task: CropTask = { bytes: await file.arrayBuffer(), box, limits }
  signal.throwIfAborted()

  const worker = new Worker(new URL('./animation-worker.ts', import.meta.url), { type: 'module' })
  const { promise, resolve, reject } = Promise.withResolvers<Uint8Array<ArrayBuffer> | undefined>()
  worker.addEventListener('message', ({ data }) => resolve(data))
  worker.addEventListener('error', ({ message }) => reject(new Error(message || 'The worker did not start')))
  signal.addEventListener('abort', () => reject(signal.reason), { once: true })
  try {
    worker.postMessage(task, [task.bytes])
    const bytes = await promise
    return bytes && new Blob([bytes], { type: 'image/gif' })
  } finally {
    worker.terminate()
  }
}
