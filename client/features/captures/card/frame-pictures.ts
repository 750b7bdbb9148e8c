/** Wide enough for a card on a sharp screen. */
const WIDTH = 640
const QUALITY = 0.85
const MAX_PICTURES = 600
/** A browser that decodes many clips at once has no time left to scroll. */
const MAX_AT_ONCE = 3

const pictures = new Map<string, string>()

/** The frame that was kept of this clip, as an address for `src`. */
export const framePictureOf = (mediaUrl: string): string | undefined => pictures.get(mediaUrl)

/** Keeps what the video shows. Nothing when it shows nothing yet, or comes from a server that doesn't allow it. */
export async function keepFramePicture(mediaUrl: string, video: HTMLVideoElement): Promise<string | undefined> {
  const { videoWidth, videoHeight, readyState } = video
  if (readyState < HTMLMediaElement.HAVE_CURRENT_DATA || videoWidth === 0) return undefined
  const canvas = new OffscreenCanvas(WIDTH, Math.round((WIDTH * videoHeight) / videoWidth))
  canvas.getContext('2d')?.drawImage(video, 0, 0, canvas.width, canvas.height)
  const file = await canvas.convertToBlob({ type: 'image/jpeg', quality: QUALITY }).catch(() => undefined)
  if (!file) return undefined
  const picture = URL.createObjectURL(file)
  pictures.set(mediaUrl, picture)
  const [oldest] = pictures
  if (oldest && pictures.size > MAX_PICTURES) {
    pictures.delete(oldest[0])
    URL.revokeObjectURL(oldest[1])
  }
  return picture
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

/** Runs `start` when it is this clip's turn to load. The answer ends the turn, or gives it up before it came. */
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
