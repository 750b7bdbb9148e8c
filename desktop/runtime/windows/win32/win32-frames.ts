import { setTimeout as delay } from 'node:timers/promises'
import type { Edges } from '../../bridge/page-script.ts'
import type { WindowOptions } from '../../runtime.ts'
import { type Area, type DesktopWindows, monitorOf } from '../desktop.ts'
import { createShapeMotion } from '../shape-motion.ts'
import { soon } from '../soon.ts'
import type { WindowFrame, WindowFrames } from '../window-frame.ts'
import * as user32 from './user32.ts'
import { shareInput } from './win32-windows.ts'

const PULLED_STEP_MS = 16
const USUAL_DPI = 96
/** On a scaled screen, the browser rounds a window's corners outwards to whole pixels. */
const ROUNDED_PIXELS = 2

const STYLE = -16
const TITLE_BAR = 0xc00000
const SIZING_EDGES = 0x40000
const EXTENDED_STYLE = -20
const TOOL_WINDOW = 0x80
const LETS_POINTER_THROUGH = 0x80020 // takes effect once the opacity is said, too
const NEVER_ACTIVE = 0x8000000
const BY_OPACITY = 2

const TOP = 0
const ABOVE_ALL = -1
const KEEP_SIZE = 1
const KEEP_PLACE = 2
const KEEP_ORDER = 4
const KEEP_KEYBOARD = 0x10
const NEW_FRAME = 0x20
const ANY_SIZE = 0x400 // else a window gets no larger than the screen

const HIDE = 0
const SHOW_MINIMIZED = 7
const SHOW = 8

const SYSTEM_COMMAND = 0x112
const MOVE_BY_POINTER = 0xf012
const SIZE = 0xf000
/** What Windows adds to it for each edge and corner. */
const SIZED_EDGES: Record<string, number> = {
  '-1,0': 1,
  '1,0': 2,
  '0,-1': 3,
  '-1,-1': 4,
  '1,-1': 5,
  '0,1': 6,
  '-1,1': 7,
  '1,1': 8,
}
const POINTER_BUTTONS = [1, 2] // the user may have swapped them

/** The part of the browser's window that holds the page. */
const PAGE_CLASS = 'Chrome_RenderWidgetHostHWND'

/** The browser names a window after the address that it was opened with, until its page has a title. */
const windowTitle = (address: string) => {
  const { hostname, pathname } = new URL(address)
  return `${hostname}_${pathname}`
}

const isRounded = (given: number, wanted: number) => Math.abs(given - wanted) <= ROUNDED_PIXELS

/** Windows looks at a window's frame only when it is told to. */
const renewFrame = (window: number) =>
  user32.setWindowPlace(window, TOP, 0, 0, 0, 0, KEEP_SIZE | KEEP_PLACE | KEEP_ORDER | KEEP_KEYBOARD | NEW_FRAME)

function changeStyle(window: number, which: number, { add = 0, remove = 0 }) {
  const before = user32.getWindowStyle(window, which) as number
  const after = (before & ~remove) | add
  if (after !== before) user32.setWindowStyle(window, which, after)
}

function placeOf(window: number): Area {
  const corners = {} as user32.Corners
  user32.getWindowRect(window, corners)
  const { left, top, right, bottom } = corners
  return { left, top, width: right - left, height: bottom - top }
}

/**
 * Where the page begins in its window. The browser draws a line with the title above it, and leaves as much to the right
 * and below for sizing as to the left.
 */
function pageCorner(window: number) {
  const page = user32.findChild(window, 0, PAGE_CLASS, null) as number
  if (!page) return { x: 0, y: 0 }
  const [whole, inner] = [placeOf(window), placeOf(page)]
  return { x: inner.left - whole.left, y: inner.top - whole.top }
}

/** Gives the page an area; what the browser draws around it comes to lie outside. */
function fillWithPage(window: number, { left, top, width, height }: Area) {
  const { x, y } = pageCorner(window)
  const how = KEEP_ORDER | KEEP_KEYBOARD | ANY_SIZE
  user32.setWindowPlace(window, TOP, left - x, top - y, width + 2 * x, height + y + x, how)
}

/** A window that Windows has put at the top of the screen would show a gap there in place of its title. */
function fillGapAbove(window: number) {
  if (!user32.isMaximized(window) && !user32.isSnapped(window)) return
  const { left, top, width, height } = placeOf(window)
  const screenTop = user32.monitorAround(window)?.work.top ?? top
  const gap = top + pageCorner(window).y - screenTop
  if (top > screenTop || gap <= 0) return
  user32.setWindowPlace(window, TOP, left, top - gap, width, height + gap, KEEP_ORDER | KEEP_KEYBOARD | ANY_SIZE)
}

function raise(window: number, { alwaysOnTop }: WindowOptions) {
  user32.setWindowPlace(window, alwaysOnTop ? ABOVE_ALL : TOP, 0, 0, 0, 0, KEEP_SIZE | KEEP_PLACE | KEEP_KEYBOARD)
}

const isPointerDown = () => POINTER_BUTTONS.some((button) => (user32.getKeyState(button) as number) < 0)

/** Lets Windows move or resize the window with the pointer, as if its own title bar or edges were dragged. */
function followPointer(window: number, edges: Edges) {
  if (!isPointerDown()) return // Windows would not let go of the pointer before the next click
  shareInput(window, () => user32.releasePointer())
  const pointer = { x: 0, y: 0 }
  user32.getPointer(pointer)
  const edge = SIZED_EDGES[edges.join()]
  const place = ((pointer.y & 0xffff) << 16) | (pointer.x & 0xffff)
  user32.postMessage(window, SYSTEM_COMMAND, edge === undefined ? MOVE_BY_POINTER : SIZE + edge, place)
}

function frameOf(windows: DesktopWindows, window: number, options: WindowOptions): WindowFrame {
  const { shape, width, height, frameless = false, minWidth = 0 } = options
  const hasOwnEdges = minWidth > 0
  const motion = createShapeMotion(cut)
  let isListed = true
  let lastCut = ''

  /** The parts that the window shows, counted from the corner of its page. */
  function partsOf(whole: Area, { x, y }: { x: number; y: number }, scale: number): user32.Corners[] {
    if (!shape) return [{ left: 0, top: 0, right: whole.width - 2 * x, bottom: whole.height - y - x }]
    return shape(motion.share()).map((part) => ({
      left: Math.round(part.x * scale),
      top: Math.round(part.y * scale),
      right: Math.round((part.x + part.width) * scale),
      bottom: Math.round((part.y + part.height) * scale),
    }))
  }

  /** Leaves the page alone, or its shape. */
  function cut() {
    if (!frameless || user32.isMinimized(window)) return
    const scale = (user32.getWindowDpi(window) as number) / USUAL_DPI
    const { x, y } = pageCorner(window)
    const given = placeOf(window)
    // The host has set the size of the whole window, although it was meant for the page alone.
    const isPageShort = isRounded(given.width, width * scale) && isRounded(given.height, height * scale)
    if (hasOwnEdges) fillGapAbove(window)
    else if (isPageShort && x + y > 0) fillWithPage(window, given)
    const whole = placeOf(window)
    const wanted = [motion.share(), scale, x, y, whole.width, whole.height].join()
    if (wanted === lastCut && user32.getCut(window, {}) !== 0) return
    lastCut = wanted
    const parts = partsOf(whole, { x, y }, scale).map(({ left, top, right, bottom }) => {
      return { left: x + left, top: y + top, right: x + right, bottom: y + bottom }
    })
    user32.cutWindow(window, parts)
  }

  /** Cuts the window again and again during a drag, because its page reports a new size too late. */
  async function cutWhilePulled() {
    while (isPointerDown()) {
      cut()
      await delay(PULLED_STEP_MS)
    }
    cut()
  }

  /** Windows leaves a small bar on the desktop of a minimised window that has no place in the taskbar. */
  async function hideOnceMinimized() {
    await soon(() => isListed || user32.isMinimized(window))
    if (!isListed && user32.isMinimized(window)) user32.showWindow(window, HIDE)
  }

  return {
    shape: async () => cut(),
    async appear(steps) {
      if (!shape || motion.isLeaving()) return
      raise(window, options)
      await motion.appear(steps)
    },
    vanish: motion.vanish,
    async fillScreen() {
      const monitor = monitorOf(placeOf(window), await windows.monitors())
      changeStyle(window, STYLE, { remove: TITLE_BAR | SIZING_EDGES })
      renewFrame(window)
      if (monitor) fillWithPage(window, monitor)
      cut()
    },
    raise: async () => raise(window, options),
    async focus() {
      if (user32.getForegroundWindow() !== window) await windows.focus(window)
    },
    follow(edges) {
      followPointer(window, edges)
      void cutWhilePulled()
    },
    async list(next) {
      isListed = next
      const hadKeyboard = options.focusable !== false && user32.getForegroundWindow() === window
      // Hidden and shown again, because the taskbar checks a window only when it appears.
      user32.showWindow(window, HIDE)
      changeStyle(window, EXTENDED_STYLE, next ? { remove: TOOL_WINDOW } : { add: TOOL_WINDOW })
      user32.showWindow(window, user32.isMinimized(window) ? SHOW_MINIMIZED : SHOW)
      if (hadKeyboard) await windows.focus(window)
      if (!next) void hideOnceMinimized()
    },
  }
}

export const createWin32Frames = (windows: DesktopWindows): WindowFrames => ({
  canTakeOff: true,
  async dress(address, options, arrival) {
    const title = windowTitle(address)
    const window = await soon(() => user32.findWindow(null, title) as number, arrival)
    if (window === undefined) return undefined
    const { frameless, minWidth, focusable, passThrough } = options
    const frame = frameOf(windows, window, options)
    // In time before it shows, which may take the browser a moment.
    await frame.shape()
    if (focusable === false) changeStyle(window, EXTENDED_STYLE, { add: NEVER_ACTIVE })
    await soon(() => user32.isWindowVisible(window), arrival)

    // By its edges Windows knows that a window may be sized, and put beside others.
    if (frameless) changeStyle(window, STYLE, { remove: minWidth ? TITLE_BAR : TITLE_BAR | SIZING_EDGES })
    if (passThrough) {
      changeStyle(window, EXTENDED_STYLE, { add: LETS_POINTER_THROUGH })
      user32.setOpacity(window, 0, 255, BY_OPACITY)
    }
    renewFrame(window)
    if (options.skipTaskbar) await frame.list(false)
    if (options.alwaysOnTop) raise(window, options)
    return frame
  },
  async holdFocus() {
    const held = await windows.foreground()
    return async () => {
      const window = held && (await windows.read(held.id))
      if (window && !window.minimized && (await windows.foreground())?.id !== window.id) await windows.focus(window.id)
    }
  },
})
