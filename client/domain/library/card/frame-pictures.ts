import { promiseTimeout } from '@vueuse/core'
import { findStoredFrame, storeFrame } from './stored-frames.ts'

/** Wide enough for a card on a sharp screen. */
const WIDTH = 640
const FRAME_PATIENCE_MS = 500
const MAX_PICTURES = 600
/** A browser that decodes many clips at once has no time left to scroll. */
const MAX_AT_ONCE = 3

const pictures = new Map<string, string>()

/** The frame that was kept of this clip, as an address for `src`. */
export const framePictureOf = (mediaUrl: string): string | undefined => pictures.get(mediaUrl)

function remember(mediaUrl: string, file: Blob): string {
  const picture = URL.createObjectURL(file)
  pictures.set(mediaUrl, picture)
  const [oldest] = pictures
  if (oldest && pictures.size > MAX_PICTURES) {
    pictures.delete(oldest[0])
    URL.revokeObjectURL(oldest[1])
  }
  return picture
}

/** The frame that was kept of this clip, also by an earlier run of the program. */
export async function findFramePicture(mediaUrl: string): Promise<string | undefined> {
  const stored = pictures.has(mediaUrl) ? undefined : await findStoredFrame(mediaUrl)
  return pictures.get(mediaUrl) ?? (stored && remember(mediaUrl, stored))
}

let painter: Worker | undefined

function paint(frame: VideoFrame): Promise<Blob | undefined> {
  painter ??= new Worker(new URL('./frame-painter.ts', import.meta.url), { type: 'module' })
  const { port1: answer, port2 } = new MessageChannel()
  painter.postMessage({ frame, width: WIDTH }, [frame, port2])
  answer.start()
  return new Promise((resolve) => {
    const take = ({ data }: MessageEvent<Blob | undefined>) => {
      answer.close()
      resolve(data)
    }
    answer.addEventListener('message', take, { once: true })
  })
}

/** What the video shows now. Nothing when it comes from a server that doesn't allow it, or shows nothing yet. */
function frameOf(video: HTMLVideoElement): VideoFrame | undefined {
  try {
    return new VideoFrame(video)
  } catch {
    return undefined
  }
}

/** Waits until the video really shows a picture, which is slightly later than its events. */
async function awaitFrame(video: HTMLVideoElement) {
  const shown = new Promise<void>((resolve) => void video.requestVideoFrameCallback(() => resolve()))
  await Promise.race([shown, promiseTimeout(FRAME_PATIENCE_MS)])
}

/** Keeps what the video shows, if it may be kept. */
export async function keepFramePicture(mediaUrl: string, video: HTMLVideoElement): Promise<string | undefined> {
  if (video.readyState < HTMLMediaElement.HAVE_CURRENT_DATA || video.videoWidth === 0) return undefined
  let frame = frameOf(video)
  if (!frame) {
    await awaitFrame(video)
    frame = frameOf(video)
  }
  const file = frame && (await paint(frame))
  if (!file) return undefined
  void storeFrame(mediaUrl, file)
  return remember(mediaUrl, file)
}

const waiting = new Set<() => void>()
let running = 0

function startNext() {
  const [start] = waiting
  if (!start || running >= MAX_AT_ONCE) return
  waiting.delete(start)
  running += 1
  start()
}

/**
 * Calls `start` when it is this clip's turn to load. Returns a function that ends the turn, or cancels the wait for it.
 */
export function awaitTurn(start: () => void): () => void {
  let state: 'waiting' | 'running' | 'over' = 'waiting'
  const begin = () => {
    state = 'running'
    start()
  }
  waiting.add(begin)
  startNext()
  return () => {
    if (state === 'running') running -= 1
    state = 'over'
    waiting.delete(begin)
    startNext()
  }
}
