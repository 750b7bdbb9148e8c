import { setTimeout as delay } from 'node:timers/promises'
import { isDeepStrictEqual } from 'node:util'
import type { Protocol } from '../browser/devtools.ts'
import type { Display, Rectangle, WindowOptions } from '../runtime.ts'
import type { NewPage } from './page-session.ts'
import { fittedInto, mainScreen } from './places.ts'
import type { WindowEmitter } from './window-events.ts'

export type WindowState = NonNullable<Protocol.Browser.Bounds['windowState']>
type Changes = Protocol.Browser.Bounds

/** The browser's window around a page. */
export interface BrowserWindow {
  page: NewPage
  windowId: number
  /** False for a window that still has the tiny size with which the browser opens all. */
  hasPlace: boolean
}

/** Where a window stands, how large it is, and what its user has made of it; remembered while it has no page. */
export interface WindowBounds {
  readonly state: WindowState
  /** What it goes back to from being minimised. */
  readonly shownState: WindowState
  readonly current: Rectangle
  read(window: BrowserWindow): Promise<void>
  /** Ends when the window manager has done it, or has refused. */
  change(window: BrowserWindow, changes: Changes): Promise<void>
  /** Answers where the window stands from now on when it is neither minimised nor at full size. */
  remember(changes: Partial<Rectangle>): Rectangle
  /** Puts a window that has just opened where it stood; the first time, in the middle of the screen. */
  place(window: BrowserWindow): Promise<void>
}

const SETTLE_MS = 1000
const SETTLE_STEP_MS = 25
const STEADY_LOOKS = 3

/** The window that the browser has just opened for a page. */
export async function windowAround(page: NewPage): Promise<BrowserWindow> {
  const { windowId } = await page.browser.devtools.send('Browser.getWindowForTarget', { targetId: page.targetId })
  return { page, windowId, hasPlace: false }
}

async function ask({ page, windowId }: BrowserWindow) {
  const { bounds } = await page.browser.devtools.send('Browser.getWindowBounds', { windowId })
  return bounds
}

export const setBrowserBounds = ({ page, windowId }: BrowserWindow, bounds: Changes) =>
  page.browser.devtools.send('Browser.setWindowBounds', { windowId, bounds })

/**
 * Sets a window's place again until it stays there. A window that was minimised right after opening ignores the first
 * requests, and when it is first shown, the window manager moves it.
 */
async function insist(window: BrowserWindow, wanted: Changes) {
  const deadline = Date.now() + SETTLE_MS
  for (let looks = 0; looks < STEADY_LOOKS && Date.now() < deadline; looks += 1) {
    await delay(SETTLE_STEP_MS)
    const now = await ask(window)
    if (isDeepStrictEqual({ ...now, ...wanted }, now)) continue
    looks = -1
    await setBrowserBounds(window, wanted)
  }
}

export function createWindowBounds(
  { x, y, width, height }: WindowOptions,
  { displays, emit }: { displays(): Promise<readonly Display[]>; emit: WindowEmitter['emit'] },
): WindowBounds {
  let state: WindowState = 'normal'
  let shownState: WindowState = 'normal'
  let current: Rectangle = { x: x ?? 0, y: y ?? 0, width, height }
  /** What it goes back to from full size, and opens with again. */
  let normal = current
  let isPlaced = x !== undefined && y !== undefined

  async function read(window: BrowserWindow) {
    const now = await ask(window)
    const before = state
    state = now.windowState ?? 'normal'
    if (state === 'minimized' || !window.hasPlace) return
    shownState = state
    current = { x: now.left ?? 0, y: now.top ?? 0, width: now.width ?? 0, height: now.height ?? 0 }
    if (state === 'normal') normal = current
    if (before !== 'maximized' && state === 'maximized') emit('maximize')
    if (before === 'maximized' && state === 'normal') emit('unmaximize')
  }

  return {
    get state() {
      return state
    },
    get shownState() {
      return shownState
    },
    get current() {
      return current
    },
    read,
    async change(window, changes) {
      // A minimised window that is restored goes back to full size if it had that.
      const isRestoring = state === 'minimized' && changes.windowState === 'normal'
      const hasState = () => (isRestoring ? state !== 'minimized' : state === (changes.windowState ?? state))
      await setBrowserBounds(window, changes)
      const deadline = Date.now() + SETTLE_MS
      let last = ''
      do {
        last = JSON.stringify(current)
        await delay(SETTLE_STEP_MS)
        await read(window)
      } while ((!hasState() || last !== JSON.stringify(current)) && Date.now() < deadline)
    },
    remember(changes) {
      normal = { ...normal, ...changes }
      current = normal
      isPlaced ||= changes.x !== undefined && changes.y !== undefined
      return normal
    },
    async place(window) {
      const area = isPlaced ? undefined : mainScreen(await displays())?.workArea
      const { x: left, y: top, ...size } = area ? fittedInto(area, normal) : normal
      const wanted = { left, top, ...size }
      await setBrowserBounds(window, wanted)
      if ((await ask(window)).width === 1) await insist(window, wanted)
      isPlaced = true
    },
  }
}
