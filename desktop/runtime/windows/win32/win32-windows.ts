import type { Area, DesktopWindows, DesktopWindow, Monitor } from '../desktop.ts'
import * as user32 from './user32.ts'

const TITLE_CHARACTERS = 512
const EXTENDED_STYLE = -20
const TOOL_WINDOW = 0x80
const ROOT = 2
const RESTORE = 9
const PRIMARY = 1
const MONITOR_INFO_BYTES = 104

export function createWin32Windows(): DesktopWindows {
  return {
    list: async () => listWindows().map((id) => ({ id, pid: ownerOf(id).pid })),
    foreground: async () => readWindow(user32.getForegroundWindow() as number),
    read: async (id) => readWindow(id),
    focus: async (id) => focusWindow(id),
    monitors: async () => listMonitors(),
    keepPicture: async () => undefined,
    async pictureOf(window) {
      // The tool sees nothing of a game by its window, because the graphics card draws it; on the desktop it is there.
      const shown = onScreen(window, listMonitors())
      return shown && !isCovered(window.id, shown) ? shown : undefined
    },
    mediaInput({ left, top, width, height }) {
      const place = ['-offset_x', String(left), '-offset_y', String(top), '-video_size', `${width}x${height}`]
      return ['-f', 'gdigrab', ...place, '-i', 'desktop']
    },
  }
}

function listWindows() {
  const windows: number[] = []
  user32.enumWindows((window: number) => {
    const isTool = (user32.getWindowStyle(window, EXTENDED_STYLE) as number) & TOOL_WINDOW
    if (user32.isWindowVisible(window) && !isTool && !user32.isCloaked(window)) windows.push(window)
    return true
  }, 0)
  return windows
}

function ownerOf(window: number) {
  const process = [0]
  const thread = user32.getWindowOwner(window, process) as number
  return { thread, pid: process[0] || undefined }
}

function titleOf(window: number) {
  const text = Buffer.alloc(TITLE_CHARACTERS * 2)
  const length = user32.getWindowText(window, text, TITLE_CHARACTERS) as number
  return text.toString('utf16le', 0, length * 2)
}

function readWindow(id: number): DesktopWindow | undefined {
  if (!user32.isWindow(id)) return undefined
  const size = {} as user32.Corners
  const corner = { x: 0, y: 0 }
  user32.getClientRect(id, size)
  user32.clientToScreen(id, corner)
  const place = { left: corner.x, top: corner.y, width: size.right, height: size.bottom }
  return {
    id,
    pid: ownerOf(id).pid,
    title: titleOf(id),
    fullscreen: listMonitors().some((monitor) => isSamePlace(monitor, place)),
    minimized: user32.isMinimized(id) as boolean,
    ...place,
  }
}

const isSamePlace = (one: Area, other: Area) =>
  one.left === other.left && one.top === other.top && one.width === other.width && one.height === other.height

function listMonitors(): readonly Monitor[] {
  const monitors: (Monitor & { isPrimary: boolean })[] = []
  user32.enumMonitors(
    0,
    null,
    (handle: number) => {
      const info = { size: MONITOR_INFO_BYTES } as user32.MonitorInfo
      if (!user32.getMonitorInfo(handle, info)) return true
      const { left, top, right, bottom } = info.whole
      const isPrimary = (info.flags & PRIMARY) !== 0
      const size = { width: right - left, height: bottom - top }
      monitors.push({ name: info.device, left, top, ...size, scale: user32.scaleOf(handle), isPrimary })
      return true
    },
    0,
  )
  return monitors
    .toSorted((one, other) => Number(other.isPrimary) - Number(one.isPrimary))
    .map(({ isPrimary: _, ...monitor }) => monitor)
}

/** Another window lies over the middle of what this one shows: a recording would have that in its place. */
function isCovered(id: number, { left, top, width, height }: Area) {
  const middle = { x: left + Math.floor(width / 2), y: top + Math.floor(height / 2) }
  return user32.getAncestor(user32.windowFromPoint(middle), ROOT) !== id
}

/** The part of a window that the monitors show: the tool refuses to look beyond them. */
function onScreen(window: Area, monitors: readonly Monitor[]): Area | undefined {
  const left = Math.max(window.left, Math.min(...monitors.map((monitor) => monitor.left)))
  const top = Math.max(window.top, Math.min(...monitors.map((monitor) => monitor.top)))
  const right = Math.min(
    window.left + window.width,
    Math.max(...monitors.map((monitor) => monitor.left + monitor.width)),
  )
  const bottom = Math.min(
    window.top + window.height,
    Math.max(...monitors.map((monitor) => monitor.top + monitor.height)),
  )
  return right > left && bottom > top ? { left, top, width: right - left, height: bottom - top } : undefined
}

/** Windows lets a program take keyboard and pointer from another only while they share their input. */
export function shareInput(window: number, act: () => void) {
  const own = user32.currentThread() as number
  const { thread } = ownerOf(window)
  user32.attachThreadInput(own, thread, true)
  act()
  user32.attachThreadInput(own, thread, false)
}

function focusWindow(id: number) {
  shareInput(user32.getForegroundWindow() as number, () => {
    if (user32.isMinimized(id)) user32.showWindow(id, RESTORE)
    user32.bringWindowToTop(id)
    user32.setForegroundWindow(id)
  })
}
