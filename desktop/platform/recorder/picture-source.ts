import type { RecorderMonitor } from '../game-platform.ts'
import { describeProcess } from '../process-details.ts'
import { listMonitors } from '../x11/monitors.ts'
import { keepWindowPicture, listWindows, readWindow } from '../x11/windows.ts'

/** What a recording shows at one time: a part of the desktop, or the whole of one window. */
export interface PictureSource {
  windowId?: number
  left: number
  top: number
  width: number
  height: number
}

/** Where the picture is that a recording was made for, whatever size it takes on. */
export interface PictureFinder {
  /** Undefined while there is nothing to see. */
  find(): Promise<PictureSource | undefined>
  close(): void
}

export interface RecordableWindow {
  id: number
  pid: number
  executable: string
  title: string
  width: number
  height: number
}

export async function listRecorderMonitors(): Promise<readonly RecorderMonitor[]> {
  // On Windows the media tool grabs the desktop as one picture and measures it by itself.
  if (process.platform === 'win32')
    return [{ id: 'desktop', altId: 'desktop', primary: true, rect: { left: 0, top: 0, width: 0, height: 0 } }]
  return (await listMonitors()).map(({ name, left, top, width, height }, index) => ({
    id: name,
    altId: name,
    primary: index === 0,
    rect: { left, top, width, height },
  }))
}

/** The windows that can be recorded, the one on top first. */
export async function listRecordableWindows(): Promise<readonly RecordableWindow[]> {
  if (process.platform === 'win32') return []
  const windows = await Promise.all(
    (await listWindows()).map(async ({ id, pid }) => {
      const [owner, window] = await Promise.all([pid ? describeProcess(pid) : undefined, readWindow(id)])
      if (!owner || !window) return undefined
      const { title, width, height } = window
      return { id, pid: owner.pid, title, width, height, executable: owner.executable }
    }),
  )
  return windows.filter((window) => window !== undefined)
}

/** A game may change its video mode, and with it the size of the monitor. */
export function followMonitor({ id }: RecorderMonitor): PictureFinder {
  return {
    find: async () => (await listRecorderMonitors()).find((monitor) => monitor.id === id)?.rect,
    close() {},
  }
}

/** A game may also put another window in the place of the one that it began with. */
export function followWindow({ id, pid }: RecordableWindow): PictureFinder {
  let kept: { id: number; letGo: Promise<(() => void) | undefined> } | undefined
  let hasClosed = false

  function letGo() {
    void kept?.letGo.then((end) => end?.())
    kept = undefined
  }

  async function find(): Promise<PictureSource | undefined> {
    const ofGame = (await listWindows()).filter((window) => window.pid === pid)
    const current = ofGame.find((window) => window.id === (kept?.id ?? id)) ?? ofGame[0]
    const window = current && (await readWindow(current.id))
    if (!window || window.minimized || hasClosed) return undefined
    if (kept?.id !== window.id) {
      letGo()
      kept = { id: window.id, letGo: keepWindowPicture(window.id) }
      await kept.letGo
    }
    return { windowId: window.id, left: 0, top: 0, width: window.width, height: window.height }
  }

  return {
    find,
    close() {
      hasClosed = true
      letGo()
    },
  }
}

/** The media tool's arguments that open this picture. */
export function pictureInput({ windowId, left, top, width, height }: PictureSource, frameRate: number): string[] {
  const rate = ['-framerate', String(frameRate)]
  if (process.platform === 'win32') {
    const part =
      width > 0 ? ['-offset_x', String(left), '-offset_y', String(top), '-video_size', `${width}x${height}`] : []
    return ['-f', 'gdigrab', ...rate, ...part, '-i', 'desktop']
  }
  const window = windowId === undefined ? [] : ['-window_id', String(windowId)]
  const size = ['-video_size', `${width}x${height}`]
  return ['-f', 'x11grab', ...rate, ...window, ...size, '-i', `${process.env['DISPLAY'] ?? ':0'}+${left},${top}`]
}
