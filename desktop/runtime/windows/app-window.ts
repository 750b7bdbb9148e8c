import { setTimeout as delay } from 'node:timers/promises'
import { messageOf } from '../../../shared/message-of.ts'
import type { BridgeTransport, WindowMessage } from '../bridge/bridge-host.ts'
import type { Protocol } from '../browser/devtools.ts'
import type { AppWindow, CloseDecider, Display, Rectangle, WindowOptions } from '../runtime.ts'
import type { PageMemory } from './page-memory.ts'
import { type NewPage, originOf, preparePage } from './page-session.ts'
import {
  type BrowserWindow,
  createWindowBounds,
  setBrowserBounds,
  windowAround,
  type WindowState,
} from './window-bounds.ts'
import { createWindowDrag } from './window-drag.ts'
import { createWindowEmitter } from './window-events.ts'
import type { UnwrittenStorage } from './unwritten-storage.ts'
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
  unwritten: UnwrittenStorage
  frames: WindowFrames
  openExternal(address: string): void
  /** Decides what happens when the player closes the window. */
  decideClose(name: string, hasPage: boolean): ReturnType<CloseDecider>
  onClosed(window: AppWindow): void
}

interface OpenPage extends BrowserWindow {
  frame: WindowFrame | undefined
}

const LOAD_PATIENCE_MS = 2000
const PAINT_PATIENCE_MS = 1500
/** When the browser resizes a window, it undoes the window's shape. After this time, the shape is set again. */
const KEEP_CUT_MS = 4
const APPEARING_STEPS = 8
/** Ends two frames after the page has its size and its typefaces. */
const paintedAt = ({ width, height }: Pick<Rectangle, 'width' | 'height'>) => `(async () => {
  const frame = () => new Promise((drawn) => requestAnimationFrame(drawn))
  await document.fonts.ready
  while (innerWidth < ${width - 1} || innerHeight < ${height - 1}) await frame()
  await frame()
  await frame()
  return matchMedia('(prefers-reduced-motion: reduce)').matches
})()`

/** A page that failed without a reason that the browser tells. */
const LOAD_FAILED = { code: -2, description: 'net::ERR_FAILED' }

/** Waits until the page is painted at its final size. Answers whether the player prefers reduced motion. */
async function whenPainted({ session }: NewPage, options: WindowOptions, frame: WindowFrame): Promise<boolean> {
  const keepCut = setInterval(() => void frame.shape(), KEEP_CUT_MS)
  // Not the size that the browser tells, which on a scaled screen is rounded to more than the page has.
  const expression = paintedAt(options)
  const painted = session.send('Runtime.evaluate', { expression, awaitPromise: true, returnByValue: true })
  const answer = await Promise.race([painted.catch(() => undefined), delay(PAINT_PATIENCE_MS)])
  clearInterval(keepCut)
  return answer?.result.value === true
}

/**
 * One window of the program. A hidden one is minimised and in no taskbar, so that its page goes on with its work. A page
 * that its user or the browser has ended opens again at the route that it had, and remembers what it did.
 */
export function createAppWindow(options: WindowOptions, surroundings: WindowSurroundings): AppWindow {
  const { on, emit } = createWindowEmitter()
  const { name, minWidth = 0, minHeight = 0 } = options
  let route = options.path
  const memory: PageMemory = new Map()
  const placing = createWindowBounds(options, { displays: surroundings.displays, emit })
  let isHidden = options.captureDevices !== undefined
  let isFocused = false
  let isLoading = true
  let isClosed = false
  let open: OpenPage | undefined
  let opening: Promise<void> | undefined
  /** The host itself is closing the page. */
  let isLeaving = false

  /** Does something with the open window. Doesn't fail if the window closes meanwhile. */
  async function withOpen(act: (current: OpenPage) => Promise<unknown>) {
    await opening
    const current = open
    if (!current) return
    try {
      await act(current)
    } catch (error) {
      if (open === current) console.warn(`[runtime] window ${name}:`, messageOf(error))
    }
  }

  const change = (changes: Protocol.Browser.Bounds) => withOpen((current) => placing.change(current, changes))

  async function keepMinimumSize() {
    const { width, height } = placing.current
    if (placing.state !== 'normal' || (width >= minWidth && height >= minHeight)) return
    await change({ width: Math.max(width, minWidth), height: Math.max(height, minHeight) })
  }

  const hasOwnEdges = options.frameless === true && minWidth > 0 && surroundings.frames.canTakeOff
  const drag = createWindowDrag({
    minWidth,
    minHeight,
    bounds: () => placing.current,
    async setBounds({ x: left, y: top, width, height }) {
      if (open && placing.state === 'normal') await setBrowserBounds(open, { left, top, width, height })
    },
    handOver(edges) {
      open?.frame?.follow?.(edges)
      return open?.frame?.follow !== undefined
    },
  })

  async function noteWindow(focused: boolean) {
    if (!open) return
    await open.frame?.shape()
    await placing.read(open)
    await keepMinimumSize()
    // On desktops where a hidden window stays in the taskbar, the player may open it from there.
    if (isHidden && placing.state !== 'minimized' && !options.captureDevices) await window.show()
    if (focused === isFocused) return
    isFocused = focused
    emit(focused ? 'focus' : 'blur')
  }

  function onWindowMessage(message: WindowMessage) {
    if (message.kind === 'window') void noteWindow(message.focused).catch(() => {})
    else if (message.kind === 'outside') surroundings.openExternal(message.address)
    else if (message.kind === 'drag') drag(message)
    else void (placing.state === 'maximized' ? window.restore() : window.maximize())
  }

  function end() {
    if (isClosed) return
    isClosed = true
    emit('closed')
    surroundings.onClosed(window)
  }

  function onGone() {
    const hadFocus = isFocused
    const isLost = open?.page.browser.devtools.isClosed
    open = undefined
    isFocused = false
    emit('navigated')
    if (isLeaving) end()
    else if (isLost) void ensureOpen({ focus: hadFocus })
    else if (surroundings.decideClose(name, false) === 'hide') void window.hide()
    else end()
  }

  function noteLoaded() {
    isLoading = false
    emit('loaded')
  }

  async function openPage(focus: boolean) {
    isLoading = true
    const wanted = placing.state
    const pageLoaded = new Promise<void>((resolve) => {
      const unsubscribe = on('loaded', () => {
        unsubscribe()
        resolve()
      })
    })
    const opened = isHidden ? { ...options, skipTaskbar: true } : options
    const { page, frame } = await surroundings.openPage(opened, focus && !isHidden, async (newPage) => {
      const disconnect = await preparePage(
        newPage,
        options,
        { bridge: surroundings.bridge, hasOwnEdges, memory, unwritten: surroundings.unwritten },
        {
          onLoaded: noteLoaded,
          onReturned: () => {
            noteLoaded()
            emit('returned')
          },
          onStopped: () =>
            void newPage.session.send('Page.navigate', { url: originOf(options) + route }).catch(() => {}),
          onLoadFailed: (failed) => emit('load-failed', { ...LOAD_FAILED, address: failed }),
          onNavigated: () => {
            isLoading = true
            emit('navigated')
          },
          onRoute: (path) => {
            route = path
          },
          onWindowMessage,
          isLeaving: () => isLeaving,
          onCloseRefused: () => void window.askToClose(),
          onOutsideAddress: surroundings.openExternal,
        },
      )
      newPage.onGone(disconnect)
      // Minimised before its page loads, so that no film starts to play in a hidden window.
      if (isHidden) await setBrowserBounds(await windowAround(newPage), { windowState: 'minimized' })
      return route
    })
    open = { ...(await windowAround(page)), frame }
    page.onGone(onGone)
    // Windows that lie over a game are shown only once their page is painted.
    if (options.alwaysOnTop) await Promise.race([pageLoaded, delay(LOAD_PATIENCE_MS)])
    // The page may have closed while it was opening.
    if (!isHidden && open) await takePlace(open, wanted)
  }

  /** Puts a window that has just opened where it is to be. */
  async function takePlace(current: OpenPage, wanted: WindowState) {
    const { page, frame } = current
    // The browser's own full screen begins with a notice about how to leave it.
    if (options.fullScreen)
      await (frame ? frame.fillScreen() : setBrowserBounds(current, { windowState: 'fullscreen' }))
    else await placing.place(current)
    if (wanted !== 'normal') await setBrowserBounds(current, { windowState: wanted })
    current.hasPlace = true
    await placing.read(current)
    const isCalm = frame && options.shape && (await whenPainted(page, options, frame))
    await frame?.shape()
    void frame?.appear(isCalm ? 1 : APPEARING_STEPS)
    emit('show')
  }

  /** Opens the page if there is none. A failure is reported like that of a page that doesn't load. */
  async function ensureOpen({ focus }: { focus: boolean }): Promise<void> {
    if (isClosed || open) return opening
    opening ??= openPage(focus)
      .catch((error: unknown) => {
        if (isClosed) return
        console.warn(`[runtime] the window ${name} did not open:`, messageOf(error))
        emit('load-failed', { ...LOAD_FAILED, address: originOf(options) + route })
      })
      .finally(() => {
        opening = undefined
      })
    return opening
  }

  const window: AppWindow = {
    name,
    on,
    get isLoading() {
      return isLoading
    },
    get isVisible() {
      return open !== undefined && !isHidden && placing.state !== 'minimized'
    },
    get isMinimized() {
      return open !== undefined && !isHidden && placing.state === 'minimized'
    },
    get isMaximized() {
      return placing.state === 'maximized'
    },
    get isFullScreen() {
      return placing.state === 'fullscreen' || (options.fullScreen === true && open !== undefined)
    },
    get isFocused() {
      return isFocused
    },
    get isClosed() {
      return isClosed
    },
    get bounds() {
      return placing.current
    },
    async show({ focus = true } = {}) {
      const giveFocusBack = focus ? undefined : await surroundings.frames.holdFocus()
      const wasHidden = isHidden
      isHidden = false
      await ensureOpen({ focus })
      await withOpen(async (current) => {
        if (wasHidden && !options.skipTaskbar) await current.frame?.list(true)
        const wanted = placing.shownState
        // The browser can't maximise a window that is minimised.
        if (placing.state === 'minimized') await window.restore()
        if (!current.hasPlace) await takePlace(current, wanted)
        else if (placing.state !== wanted) await change({ windowState: wanted })
      })
      if (focus) await window.focus()
      await giveFocusBack?.()
    },
    async hide() {
      if (open || opening) {
        await withOpen(async ({ frame }) => frame?.list(false))
        await change({ windowState: 'minimized' })
      }
      isHidden = true
      await ensureOpen({ focus: false })
      emit('hide')
    },
    focus: () =>
      withOpen(async ({ page, frame }) => {
        await page.session.send('Page.bringToFront')
        await frame?.focus?.()
      }),
    minimize: () => change({ windowState: 'minimized' }),
    maximize: () => change({ windowState: 'maximized' }),
    restore: () => change({ windowState: 'normal' }),
    async setBounds(changes) {
      const { x: left, y: top, ...size } = placing.remember(changes)
      if (placing.state !== 'normal') await window.restore()
      await change({ left, top, ...size })
    },
    raise: () => withOpen(({ page, frame }) => frame?.raise() ?? page.session.send('Page.bringToFront')),
    async load(path = route) {
      route = path
      if (open || opening)
        await withOpen(({ page }) => page.session.send('Page.navigate', { url: originOf(options) + path }))
      else await ensureOpen({ focus: false })
    },
    async close() {
      isLeaving = true
      await withOpen(async ({ page: { browser, targetId, onGone: whenGone }, frame }) => {
        await frame?.vanish()
        const gone = new Promise<void>((resolve) => void whenGone(() => resolve()))
        await browser.devtools.send('Target.closeTarget', { targetId }).catch(() => {})
        await gone
      })
      end()
    },
    async askToClose() {
      const decision = surroundings.decideClose(name, open !== undefined)
      if (decision === 'hide') await window.hide()
      else if (decision === 'close') await window.close()
    },
  }

  if (options.show !== false) void ensureOpen({ focus: true })
  return window
}
