import { randomUUID } from 'node:crypto'
import type { BridgeTransport } from '../bridge/bridge-host.ts'
import type { BrowserProcess } from '../browser/browser-process.ts'
import type { Protocol } from '../browser/devtools.ts'
import type { HostPageServer } from '../pages/page-server.ts'
import type { AppWindow, CloseDecider, Display, Windows } from '../runtime.ts'
import { createAppWindow, type WindowSurroundings } from './app-window.ts'
import { type NewPage, originOf } from './page-session.ts'
import type { DesktopWindows } from './desktop.ts'
import { namedAfter } from './places.ts'
import type { UnwrittenStorage } from './unwritten-storage.ts'
import type { WindowFrames } from './window-frame.ts'

export interface WindowsOptions {
  /** The running browser; started when the first window needs it. */
  browser(): Promise<BrowserProcess>
  pages: HostPageServer
  bridge: BridgeTransport
  unwritten: UnwrittenStorage
  frames: WindowFrames
  monitors: DesktopWindows['monitors']
  openExternal(address: string): void
  developerTools: boolean
}

export interface HostWindows extends Windows {
  /** Takes over the pages of a browser that has just started. */
  watch(browser: BrowserProcess): Promise<void>
}

/** Each new window first loads an address below this path. The answer is held back until the host has set up the page. */
const DOOR = '/__window/'
const OPEN_MS = 20_000

const toDisplay = (screen: Protocol.Emulation.ScreenInfo): Display => ({
  id: screen.id,
  name: screen.label || `display-${screen.id}`,
  bounds: { x: screen.left, y: screen.top, width: screen.width, height: screen.height },
  workArea: { x: screen.availLeft, y: screen.availTop, width: screen.availWidth, height: screen.availHeight },
  primary: screen.isPrimary,
  scaleFactor: screen.devicePixelRatio,
})

/** Gives the browser the cookie without which the page server refuses its requests. */
export const letIn = ({ devtools }: BrowserProcess, url: string, cookie: HostPageServer['cookie']) =>
  devtools.send('Storage.setCookies', { cookies: [{ ...cookie, url, httpOnly: true, sameSite: 'Strict' }] })

export function createWindows(options: WindowsOptions): HostWindows {
  const { pages, developerTools } = options
  const windows: AppWindow[] = []
  /** Windows that were requested but haven't opened yet, by the last part of their first address. */
  const expected = new Map<string, (page: NewPage) => void>()
  /** Where each of them goes once its page is set up. */
  const routes = new Map<string, Promise<string>>()
  const closeDecisions = new Map<string, CloseDecider>()
  const closeListeners = new Map<string, Set<() => void>>()

  pages.serve(DOOR, async ({ path }) => {
    const target = await routes.get(path)
    return new Response(null, target === undefined ? { status: 404 } : { status: 302, headers: { location: target } })
  })

  const openPage: WindowSurroundings['openPage'] = async (windowOptions, focus, prepare) => {
    const origin = originOf(windowOptions)
    const key = randomUUID()
    const address = origin + DOOR + key
    const browser = await options.browser()
    // Each time, because the browser forgets it when its last window closes.
    await letIn(browser, origin, pages.cookie)
    const arrival = new Promise<NewPage>((resolve, reject) => {
      expected.set(key, resolve)
      const giveUp = () => reject(new Error('The browser opened no window'))
      setTimeout(giveUp, OPEN_MS).unref()
      void browser.devtools.closed.then(giveUp)
    })
    const route = arrival.then(prepare)
    routes.set(key, route)
    const mayHaveFocus = focus && windowOptions.focusable !== false
    const giveFocusBack = mayHaveFocus ? undefined : await options.frames.holdFocus()
    browser.openWindow(address)
    const dressed = options.frames.dress(address, windowOptions, arrival).then(async (frame) => {
      await giveFocusBack?.()
      return frame
    })
    try {
      await route
      return { page: await arrival, frame: await dressed }
    } finally {
      expected.delete(key)
      setTimeout(() => routes.delete(key), OPEN_MS).unref()
    }
  }

  async function displays() {
    const { devtools } = await options.browser()
    const [{ screenInfos }, monitors] = await Promise.all([
      devtools.send('Emulation.getScreenInfos'),
      options.monitors().catch(() => []),
    ])
    return namedAfter(monitors, screenInfos.map(toDisplay))
  }

  function noteGone(targetId: string) {
    const listeners = closeListeners.get(targetId)
    closeListeners.delete(targetId)
    for (const listener of listeners ?? []) listener()
  }

  async function watch(browser: BrowserProcess) {
    const { devtools } = browser
    const sessions = new Map<string, string>()
    devtools.on('Target.attachedToTarget', ({ sessionId, targetInfo: { targetId, type, url } }) => {
      if (closeListeners.has(targetId)) return // another session of a window that is known already
      const session = devtools.session(sessionId)
      const key = type === 'page' && url.includes(DOOR) ? url.slice(url.indexOf(DOOR) + DOOR.length) : ''
      const arrive = expected.get(key)
      if (arrive) {
        sessions.set(sessionId, targetId)
        closeListeners.set(targetId, new Set())
        const onGone = (listener: () => void) => {
          const own = closeListeners.get(targetId)
          if (own) own.add(listener)
          else listener()
          return () => void own?.delete(listener)
        }
        arrive({ browser, session, targetId, onGone })
        return
      }
      // Whatever the browser opens by itself (a new-window key, its inspector) is no window of this program.
      const isAllowed = type !== 'page' || url === 'about:blank' || (developerTools && url.startsWith('devtools://'))
      const answer = isAllowed
        ? session.send('Runtime.runIfWaitingForDebugger')
        : devtools.send('Target.closeTarget', { targetId })
      answer.catch(() => {})
    })
    devtools.on('Target.detachedFromTarget', ({ sessionId }) => {
      const targetId = sessions.get(sessionId)
      sessions.delete(sessionId)
      if (targetId !== undefined) noteGone(targetId)
    })
    void devtools.closed.then(() => [...sessions.values()].forEach(noteGone))
    if (!developerTools) {
      // The inspector's window comes without a line of its own, and its address comes late.
      const closeInspector = ({ targetInfo: { targetId, url } }: { targetInfo: Protocol.Target.TargetInfo }) => {
        if (url.startsWith('devtools://')) devtools.send('Target.closeTarget', { targetId }).catch(() => {})
      }
      devtools.on('Target.targetCreated', closeInspector)
      devtools.on('Target.targetInfoChanged', closeInspector)
      await devtools.send('Target.setDiscoverTargets', { discover: true, filter: [{}] })
    }
    await devtools.send('Target.setAutoAttach', { autoAttach: true, waitForDebuggerOnStart: true, flatten: true })
  }

  return {
    watch,
    open(windowOptions) {
      const window = createAppWindow(windowOptions, {
        openPage,
        displays,
        bridge: options.bridge,
        unwritten: options.unwritten,
        frames: options.frames,
        openExternal: options.openExternal,
        decideClose: (name, hasPage) => closeDecisions.get(name)?.(hasPage) ?? 'close',
        onClosed: (closed) => void windows.splice(windows.indexOf(closed), 1),
      })
      windows.push(window)
      return window
    },
    all: () => [...windows],
    displays,
    decideClose: (name, decide) => void closeDecisions.set(name, decide),
  }
}
