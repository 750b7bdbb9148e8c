/*
 * Answers questions about the desktop's windows and monitors, and moves the keyboard focus,
 * through direct calls to Windows. It keeps no list between calls: each answer is read afresh, and
 * a window handle serves as the id that later calls take. Monitors also feed the fullscreen check
 * and the picture ways, while focusing goes through the input sharing that is exported for the
 * window frames.
 */
import type { Area, DesktopWindows, DesktopWindow, Monitor } from '../desktop.ts'
import * as user32 from './user32.ts'
import { createPictureWays } from './win32-pictures.ts'

const TITLE_CHARACTERS = 512
const EXTENDED_STYLE = -20
const TOOL_WINDOW = 0x80
const RESTORE = 9
const PRIMARY = 1

export function createWin32Windows(): DesktopWindows {
  return {
    list: async () => listWindows().map((id) => ({ id, pid: ownerOf(id).pid })),
    foreground: async () => readWindow(user32.getForegroundWindow() as number),
    read: async (id) => readWindow(id),
    focus: async (id) => focusWindow(id),
    monitors: async () => listMonitors(),
    isLocked: async () => !user32.canSeeInput(),
    keepPicture: async () => undefined,
    pictureWays: createPictureWays(listMonitors),
  }
}

function listWindows() {
  const windows: number[] = []
  user32.enumWindows((window: number) => {
    const isTool = (user32.getWindowStyle(window, EXTENDED_STYLE) as number) & TOOL_WINDOW
    if (user32.isWindowVisible(window) && !isTool && !user32.isCloaked(window)) windows.push(window)
    // Windows stops enumerating as soon as the callback answers false, so skipped windows answer
    // true as well.
    return true
  }, 0)
  return windows
}

function ownerOf(window: number) {
  const process = [0]
  const thread = user32.getWindowOwner(window, process) as number
  // The process id stays 0 when Windows finds no such window, and becomes undefined here.
  return { thread, pid: process[0] || undefined }
}

function titleOf(window: number) {
  // A UTF-16 unit takes two bytes. The limit includes the closing zero, so a title is cut after
  // 511 units.
  const text = Buffer.alloc(TITLE_CHARACTERS * 2)
  const length = user32.getWindowText(window, text, TITLE_CHARACTERS) as number
  return text.toString('utf16le', 0, length * 2)
}

function readWindow(id: number): DesktopWindow | undefined {
  // A window may have closed since its id was listed, and the foreground handle is 0 when no
  // window has the focus; both end here.
  if (!user32.isWindow(id)) return undefined
  const size = {} as user32.Corners
  const corner = { x: 0, y: 0 }
  user32.getClientRect(id, size)
  user32.clientToScreen(id, corner)
  // A client area starts at 0,0 in its own coordinates, so its right and bottom are its width and
  // height. Title bar and borders are not counted.
  const place = { left: corner.x, top: corner.y, width: size.right, height: size.bottom }
  return {
    id,
    pid: ownerOf(id).pid,
    title: titleOf(id),
    fullscreen: listMonitors().some((monitor) => isSamePlace(monitor, place)),
    minimized: user32.isMinimized(id),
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
      // A monitor that can't be read is left out, and the enumeration goes on.
      const info = user32.readMonitor(handle)
      if (!info) return true
      const { left, top, right, bottom } = info.whole
      const isPrimary = (info.flags & PRIMARY) !== 0
      const size = { width: right - left, height: bottom - top }
      monitors.push({ name: info.device, left, top, ...size, scale: user32.scaleOf(handle), isPrimary })
      return true
    },
    0,
  )
  // The primary monitor comes first, which the ddagrab way relies on; the others keep the order
  // Windows gave.
  return monitors
    .toSorted((one, other) => Number(other.isPrimary) - Number(one.isPrimary))
    .map(({ isPrimary: _, ...monitor }) => monitor)
}

/** Windows lets a program take keyboard and pointer from another only while they share their input. */
export function shareInput(window: number, act: () => void) {
  const own = user32.currentThread() as number
  const { thread } = ownerOf(window)
  // A game that doesn't answer would hold up this program, too.
  const isShared = !user32.isHung(window) && (user32.attachThreadInput(own, thread, true) as boolean)
  // Runs even when the input could not be shared; Windows may then refuse what it asks for.
  act()
  if (isShared) user32.attachThreadInput(own, thread, false)
}

function focusWindow(id: number) {
  // Shares with the window that has the focus now, not with the one about to get it, since the
  // focus is taken from the former.
  shareInput(user32.getForegroundWindow() as number, () => {
    if (user32.isMinimized(id)) user32.showWindow(id, RESTORE)
    user32.bringWindowToTop(id)
    user32.setForegroundWindow(id)
  })
}
