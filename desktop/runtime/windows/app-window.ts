import { setTimeout as delay } from 'node:timers/promises'
import type { BridgeTransport, WindowMessage } from '../bridge/bridge-host.ts'
import type { Protocol } from '../browser/devtools.ts'
import type { AppWindow, Display, Rectangle, WindowOptions } from '../runtime.ts'
import { type NewPage, originOf, preparePage } from './page-session.ts'
import { fittedInto, mainScreen } from './places.ts'
import { createWindowDrag } from './window-drag.ts'
import { createWindowEmitter } from './window-events.ts'
import type { WindowFrame, WindowFrames } from './window-frame.ts'

export interface WindowSurroundings {
  /** Opens a browser window whose page waits until `prepare` has finished, then goes to the path that it answers. */
  openPage(
    options: WindowOptions,
    focus: boolean,
    prepare: (page: NewPage) => Promise<string>,
  ): Promise<{ page: NewPage; frame: WindowFrame | undefined }>
  displays(): Promise<readonly Display[]>
  bridge: BridgeTransport
  frames: WindowFrames
  openExternal(address: string): void
  /** What becomes of the window when its user closes it. */
  decideClose(name: string): 'close' | 'hide'
  onClosed(window: AppWindow): void
}

type WindowState = NonNullable<Protocol.Browser.Bounds['windowState']>

interface OpenPage {
  page: NewPage
  windowId: number
  frame: WindowFrame | undefined
}

const SETTLE_MS = 1000
const LOAD_PATIENCE_MS = 2000
const SETTLE_STEP_MS = 25
const PAINT_PATIENCE_MS = 1500
/** How soon a shape is there again that the browser has undone by giving the window its size. */
const KEEP_CUT_MS = 4
const APPEARING_STEPS = 8
/** Ends two frames after the page has its size and its typefaces. */
const paintedAt = ({ width, height }: Rectangle) => `(async () => {
  const frame = () => new Promise((drawn) => requestAnimationFrame(drawn))
  await document.fonts.ready
  while (innerWidth < ${width - 1} || innerHeight < ${height - 1}) await frame()
  await frame()
  await frame()
  return matchMedia('(prefers-reduced-motion: reduce)').matches
})()`

/** A page that failed without a reason that the browser tells. */
const LOAD_FAILED = { code: -2, description: 'net::ERR_FAILED' }

/** Waits until the page stands in its window as it should; answers whether its user wants few movements. */
async function whenPainted({ session }: NewPage, size: Rectangle, frame: WindowFrame): Promise<boolean> {
  const keepCut = setInterval(() => void frame.shape(), KEEP_CUT_MS)
  const expression = paintedAt(size)
  const painted = session.send('Runtime.evaluate', { expression, awaitPromise: true, returnByValue: true })
  const answer = await Promise.race([painted.catch(() => undefined), delay(PAINT_PATIENCE_MS)])
  clearInterval(keepCut)
  return answer?.result.value === true
}

/**
 * One window of the program. The browser cannot keep a window out of sight, so a hidden one has no page at all: it
 * opens again at the route that it had.
 */
export function createAppWindow(options: WindowOptions, surroundings: WindowSurroundings): AppWindow {
  const { on, emit } = createWindowEmitter()
  const { name, minWidth = 0, minHeight = 0 } = options
  let route = options.path
  let state: WindowState = 'normal'
  let bounds: Rectangle = { x: options.x ?? 0, y: options.y ?? 0, width: options.width, height: options.height }
  /** What it goes back to from full size, and opens with again. */
  let normalBounds = bounds
  let isPlaced = options.x !== undefined && options.y !== undefined
  let isFocused = false
  let isLoading = true
  let isClosed = false
  let open: OpenPage | undefined
  let opening: Promise<void> | undefined
  /** The host itself has asked for the page's end. */
  let isLeaving: 'hide' | 'close' | undefined

  async function readBounds({ page, windowId }: OpenPage) {
    const { bounds: now } = await page.browser.devtools.send('Browser.getWindowBounds', { windowId })
    const { left = 0, top = 0, width = 0, height = 0, windowState = 'normal' } = now
    const before = state
    state = windowState
    if (state !== 'minimized') bounds = { x: left, y: top, width, height }
    if (state === 'normal') normalBounds = bounds
    if (before !== 'maximized' && state === 'maximized') emit('maximize')
    if (before === 'maximized' && state === 'normal') emit('unmaximize')
  }

  /** Does something with the open window. One that closes in the middle of it is no fault of whoever asked. */
  async function withOpen(act: (current: OpenPage) => Promise<unknown>) {
    await opening?.catch(() => {}) // told where the window was opened
    const current = open
    if (!current) return
    try {
      await act(current)
    } catch (error) {
      if (open === current) console.warn(`[runtime] window ${name}:`, error instanceof Error ? error.message : error)
    }
  }

  const writeBounds = (changes: Protocol.Browser.Bounds) =>
    withOpen(async (current) => {
      const { page, windowId } = current
      await page.browser.devtools.send('Browser.setWindowBounds', { windowId, bounds: changes })
      // The window manager takes its time, and may refuse.
      const deadline = Date.now() + SETTLE_MS
      let last = ''
      do {
        last = JSON.stringify(bounds)
        await delay(SETTLE_STEP_MS)
        await readBounds(current)
      } while ((state !== (changes.windowState ?? state) || last !== JSON.stringify(bounds)) && Date.now() < deadline)
    })

  async function keepMinimumSize() {
    const { width, height } = bounds
    if (state !== 'normal' || (width >= minWidth && height >= minHeight)) return
    await writeBounds({ width: Math.max(width, minWidth), height: Math.max(height, minHeight) })
  }

  const hasOwnEdges = options.frameless === true && minWidth > 0 && surroundings.frames.canTakeOff
  const drag = createWindowDrag({
    minWidth,
    minHeight,
    bounds: () => bounds,
    async setBounds({ x: left, y: top, width, height }) {
      if (!open || state !== 'normal') return
      const { page, windowId } = open
      const wanted = { left, top, width, height }
      await page.browser.devtools.send('Browser.setWindowBounds', { windowId, bounds: wanted })
    },
  })

  async function noteWindow(focused: boolean) {
    if (!open) return
    await open.frame?.shape()
    await readBounds(open)
    await keepMinimumSize()
    if (focused === isFocused) return
    isFocused = focused
    emit(focused ? 'focus' : 'blur')
  }

  function onWindowMessage(message: WindowMessage) {
    if (message.kind === 'window') void noteWindow(message.focused).catch(() => {})
    else if (message.kind === 'outside') surroundings.openExternal(message.address)
    else if (message.kind === 'drag') drag(message)
    else void (state === 'maximized' ? window.restore() : window.maximize())
  }

  function onGone() {
    open = undefined
    isFocused = false
    const decision = isLeaving ?? surroundings.decideClose(name)
    isLeaving = undefined
    emit('hide')
    if (decision === 'hide') return
    isClosed = true
    emit('closed')
    surroundings.onClosed(window)
  }

  /** Where a window stands that nobody has given a place. */
  async function inTheMiddle(size: Rectangle): Promise<Rectangle> {
    const area = mainScreen(await surroundings.displays())?.workArea
    return area ? fittedInto(area, size) : { ...size, x: 0, y: 0 }
  }

  async function openPage(focus: boolean) {
    isLoading = true
    const pageLoaded = new Promise<void>((resolve) => {
      const unsubscribe = on('loaded', () => {
        unsubscribe()
        resolve()
      })
    })
    const { page, frame } = await surroundings.openPage(options, focus, async (newPage) => {
      const disconnect = await preparePage(
        newPage,
        options,
        { bridge: surroundings.bridge, hasOwnEdges },
        {
          onLoaded: () => {
            isLoading = false
            emit('loaded')
          },
          onLoadFailed: (failed) => emit('load-failed', { ...LOAD_FAILED, address: failed }),
          onNavigated: () => {
            isLoading = true
            emit('navigated')
          },
          onRoute: (path) => {
            route = path
          },
          onWindowMessage,
          isLeaving: () => isLeaving !== undefined,
          onOutsideAddress: surroundings.openExternal,
        },
      )
      newPage.onGone(disconnect)
      return route
    })
    const { devtools } = page.browser
    const { windowId } = await devtools.send('Browser.getWindowForTarget', { targetId: page.targetId })
    // From here on the page's own messages have its bounds read, which are not yet the wanted ones.
    const place = isPlaced ? normalBounds : await inTheMiddle(normalBounds)
    open = { page, windowId, frame }
    page.onGone(onGone)

    const setBounds = (changes: Protocol.Browser.Bounds) =>
      devtools.send('Browser.setWindowBounds', { windowId, bounds: changes })
    // What lies over others, such as a game, comes whole; an empty page would stand there for a while.
    if (options.alwaysOnTop) await Promise.race([pageLoaded, delay(LOAD_PATIENCE_MS)])
    const wanted = state === 'minimized' ? 'normal' : state
    if (options.captureDevices) await setBounds({ windowState: 'minimized' })
    // The browser's own full screen begins with a notice about how to leave it.
    else if (options.fullScreen) await (frame ? frame.fillScreen() : setBounds({ windowState: 'fullscreen' }))
    else {
      const { x: left, y: top, width, height } = place
      await setBounds({ left, top, width, height })
    }
    if (wanted !== 'normal') await setBounds({ windowState: wanted })
    await readBounds(open)
    const isCalm = frame && options.shape && (await whenPainted(page, place, frame))
    await frame?.shape()
    void frame?.appear(isCalm ? 1 : APPEARING_STEPS)
    isPlaced = true
    emit('show')
  }

  function ensureOpen(focus: boolean): Promise<void> {
    if (isClosed) return Promise.resolve()
    if (open) return Promise.resolve()
    if (opening) return opening
    opening = openPage(focus).finally(() => {
      opening = undefined
    })
    return opening
  }

  async function leave(how: 'hide' | 'close') {
    await opening?.catch(() => {})
    if (!open) return
    isLeaving = how
    const { browser, targetId, onGone: whenGone } = open.page
    await open.frame?.vanish()
    const gone = new Promise<void>((resolve) => void whenGone(resolve))
    await browser.devtools.send('Target.closeTarget', { targetId }).catch(() => {})
    await gone
  }

  const window: AppWindow = {
    name,
    on,
    get isLoading() {
      return isLoading
    },
    get isVisible() {
      return open !== undefined && state !== 'minimized' && !options.captureDevices
    },
    get isMinimized() {
      return open !== undefined && state === 'minimized'
    },
    get isMaximized() {
      return state === 'maximized'
    },
    get isFullScreen() {
      return state === 'fullscreen' || (options.fullScreen === true && open !== undefined)
    },
    get isFocused() {
      return isFocused
    },
    get isClosed() {
      return isClosed
    },
    get bounds() {
      return bounds
    },
    async show({ focus = true } = {}) {
      const giveFocusBack = focus ? undefined : await surroundings.frames.holdFocus()
      await ensureOpen(focus)
      if (state === 'minimized') await window.restore()
      if (focus) await window.focus()
      await giveFocusBack?.()
    },
    async hide() {
      await leave('hide')
    },
    focus: () => withOpen(({ page }) => page.session.send('Page.bringToFront')),
    minimize: () => writeBounds({ windowState: 'minimized' }),
    maximize: () => writeBounds({ windowState: 'maximized' }),
    restore: () => writeBounds({ windowState: 'normal' }),
    async setBounds({ x, y, width, height }) {
      const { x: oldX, y: oldY, width: oldWidth, height: oldHeight } = normalBounds
      const wanted = { x: x ?? oldX, y: y ?? oldY, width: width ?? oldWidth, height: height ?? oldHeight }
      bounds = wanted
      normalBounds = wanted
      isPlaced ||= x !== undefined && y !== undefined
      if (state !== 'normal') await window.restore()
      const { x: left, y: top, ...size } = wanted
      await writeBounds({ left, top, ...size })
    },
    raise: () => withOpen(({ page, frame }) => frame?.raise() ?? page.session.send('Page.bringToFront')),
    async load(path) {
      route = path
      await withOpen(({ page }) => page.session.send('Page.navigate', { url: originOf(options) + path }))
    },
    async close() {
      await leave('close')
      if (isClosed) return
      isClosed = true
      emit('closed')
      surroundings.onClosed(window)
    },
  }

  if (options.show !== false) {
    ensureOpen(true).catch((error: unknown) => {
      console.warn(`[runtime] the window ${name} did not open`, error)
      emit('load-failed', { ...LOAD_FAILED, address: originOf(options) + route })
    })
  }
  return window
}
