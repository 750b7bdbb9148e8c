/*
 * Hands a GIF to a worker of its own and waits for whichever comes first: the worker's result, its
 * error, or the abort of the signal. The worker is terminated in all three cases.
 */
import type { CropTask } from './animation-worker.ts'
import type { CropBox, SizeLimits } from './crop-box.ts'

/** Crops an animation and keeps it animated. Returns undefined for all other pictures. */
export async function cropAnimatedGif(
  file: File,
  box: CropBox,
  limits: SizeLimits,
  signal: AbortSignal,
): Promise<Blob | undefined> {
  if (file.type !== 'image/gif') return undefined
  const task: CropTask = { bytes: await file.arrayBuffer(), box, limits }
  // An abort while the file was being read came before the listener below existed, so it has to be
  // checked here.
  signal.throwIfAborted()

  const worker = new Worker(new URL('./animation-worker.ts', import.meta.url), { type: 'module' })
  try {
    const bytes = await new Promise<Uint8Array<ArrayBuffer> | undefined>((resolve, reject) => {
      worker.addEventListener('message', ({ data }) => resolve(data))
      worker.addEventListener('error', ({ message }) => reject(new Error(message || 'The worker did not start')))
      signal.addEventListener('abort', () => reject(signal.reason), { once: true })
      worker.postMessage(task, [task.bytes])
    })
    return bytes && new Blob([bytes], { type: 'image/gif' })
  } finally {
    worker.terminate()
  }
}
