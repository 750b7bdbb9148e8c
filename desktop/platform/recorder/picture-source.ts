import type { DesktopWindows, PictureOptions, PictureSource, PictureWay } from '../../runtime/windows/desktop.ts'
import type { RecorderMonitor } from '../game-platform.ts'
import { describeProcess } from '../process-details.ts'
import type { RecorderTool } from './recorder-tools.ts'

export interface SeenPicture {
  width: number
  height: number
  way: PictureWay
  /** The media tool's arguments that open it. */
  input: readonly string[]
}

/** Finds the picture of a recording, also after its size or place has changed. */
export interface PictureFinder {
  /** Undefined while there is nothing to see. */
  find(): Promise<SeenPicture | undefined>
  close(): void
}

/** Finds the best way to record a picture. `place` says where the picture is for a certain way. */
export type See = (place: (way: PictureWay) => Promise<PictureSource | undefined>) => Promise<SeenPicture | undefined>

export function seeWith(tool: Pick<RecorderTool, 'ways'>, options: PictureOptions): See {
  return async (place) => {
    for (const way of tool.ways) {
      const picture = await place(way)
      const input = picture && way.inputOf(picture, options)
      if (input) return { width: picture.width, height: picture.height, way, input }
    }
    return undefined
  }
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
export function followMonitor(desktop: DesktopWindows, { id }: RecorderMonitor, see: See): PictureFinder {
  async function find() {
    const monitor = (await listRecorderMonitors(desktop)).find((each) => each.id === id)
    return monitor && see(async () => monitor.rect)
  }
  return { find, close() {} }
}

/** The game that has a monitor to itself. */
export async function findFullScreenGame(desktop: DesktopWindows, { rect }: RecorderMonitor) {
  const front = await desktop.foreground()
  if (!front?.fullscreen || front.left !== rect.left || front.top !== rect.top) return undefined
  return (await listRecordableWindows(desktop)).find(({ id }) => id === front.id)
}

/** A game may also put another window in the place of the one that it began with. */
export function followWindow(desktop: DesktopWindows, { id, pid }: RecordableWindow, see: See): PictureFinder {
  let kept: { id: number; letGo: Promise<(() => void) | undefined> } | undefined
  let hasClosed = false

  function letGo() {
    void kept?.letGo.then((end) => end?.())
    kept = undefined
  }

  async function find() {
    const ofGame = (await desktop.list()).filter((window) => window.pid === pid)
    const current = ofGame.find((window) => window.id === (kept?.id ?? id)) ?? ofGame[0]
    const window = current && (await desktop.read(current.id))
    if (!window || window.minimized || hasClosed) return undefined
    if (kept?.id !== window.id) {
      letGo()
      kept = { id: window.id, letGo: desktop.keepPicture(window.id) }
      await kept.letGo
    }
    return see((way) => way.pictureOf(window))
  }

  return {
    find,
    close() {
      hasClosed = true
      letGo()
    },
  }
}
