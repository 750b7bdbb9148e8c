import type { DesktopWindows, PictureSource } from '../../runtime/windows/desktop.ts'
import type { RecorderMonitor } from '../game-platform.ts'
import { describeProcess } from '../process-details.ts'

/** Where the picture is that a recording was made for, whatever size it takes on. */
export interface PictureFinder {
  /** Undefined while there is nothing to see. */
  find(): Promise<PictureSource | undefined>
  /** The media tool's arguments that open it. */
  inputOf(picture: PictureSource): string[]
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

export async function listRecorderMonitors(desktop: DesktopWindows): Promise<readonly RecorderMonitor[]> {
  return (await desktop.monitors()).map(({ name, left, top, width, height }, index) => ({
    id: name,
    altId: name,
    primary: index === 0,
    rect: { left, top, width, height },
  }))
}

/** The windows that can be recorded, the one on top first. */
export async function listRecordableWindows(desktop: DesktopWindows): Promise<readonly RecordableWindow[]> {
  const windows = await Promise.all(
    (await desktop.list()).map(async ({ id, pid }) => {
      const [owner, window] = await Promise.all([pid ? describeProcess(pid) : undefined, desktop.read(id)])
      if (!owner || !window) return undefined
      const { title, width, height } = window
      return { id, pid: owner.pid, title, width, height, executable: owner.executable }
    }),
  )
  return windows.filter((window) => window !== undefined)
}

/** A game may change its video mode, and with it the size of the monitor. */
export function followMonitor(desktop: DesktopWindows, { id }: RecorderMonitor): PictureFinder {
  return {
    find: async () => (await listRecorderMonitors(desktop)).find((monitor) => monitor.id === id)?.rect,
    inputOf: desktop.mediaInput,
    close() {},
  }
}

/** A game may also put another window in the place of the one that it began with. */
export function followWindow(desktop: DesktopWindows, { id, pid }: RecordableWindow): PictureFinder {
  let kept: { id: number; letGo: Promise<(() => void) | undefined> } | undefined
  let hasClosed = false

  function letGo() {
    void kept?.letGo.then((end) => end?.())
    kept = undefined
  }

  async function find(): Promise<PictureSource | undefined> {
    const ofGame = (await desktop.list()).filter((window) => window.pid === pid)
    const current = ofGame.find((window) => window.id === (kept?.id ?? id)) ?? ofGame[0]
    const window = current && (await desktop.read(current.id))
    if (!window || window.minimized || hasClosed) return undefined
    if (kept?.id !== window.id) {
      letGo()
      kept = { id: window.id, letGo: desktop.keepPicture(window.id) }
      await kept.letGo
    }
    return desktop.pictureOf(window)
  }

  return {
    find,
    inputOf: desktop.mediaInput,
    close() {
      hasClosed = true
      letGo()
    },
  }
}
