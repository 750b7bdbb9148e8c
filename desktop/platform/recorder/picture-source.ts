import type { RecorderMonitor } from '../game-platform.ts'
import { describeProcess } from '../process-details.ts'
import { listMonitors } from '../x11/monitors.ts'
import { listWindows, readWindow } from '../x11/windows.ts'

/** What a recording shows: a part of the desktop, or one window wherever it goes. */
export interface PictureSource {
  windowId?: number
  left: number
  top: number
  width: number
  height: number
}

export interface RecordableWindow {
  id: number
  pid: number | undefined
  executable: string
  title: string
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
      return owner && window && { id, pid, title: window.title, executable: owner.executable }
    }),
  )
  return windows.filter((window) => window !== undefined)
}

/** The window's place now; only what is on the screen can be grabbed. Undefined when nothing of it is to be seen. */
export async function windowPicture(id: number): Promise<PictureSource | undefined> {
  const [window, monitors] = await Promise.all([readWindow(id), listMonitors()])
  if (!window) throw new Error('the window that was recorded is gone')
  if (window.minimized) return undefined
  const desktopWidth = Math.max(...monitors.map(({ left, width }) => left + width))
  const desktopHeight = Math.max(...monitors.map(({ top, height }) => top + height))
  const left = Math.max(0, -window.left)
  const top = Math.max(0, -window.top)
  const width = Math.min(window.width, desktopWidth - window.left) - left
  const height = Math.min(window.height, desktopHeight - window.top) - top
  return width >= 2 && height >= 2 ? { windowId: id, left, top, width, height } : undefined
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
