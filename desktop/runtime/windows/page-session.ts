import type { BridgeTransport, PageConnection, WindowMessage } from '../bridge/bridge-host.ts'
import type { BrowserProcess } from '../browser/browser-process.ts'
import type { Devtools, DevtoolsSession } from '../browser/devtools.ts'
import { CAPTURE_ORIGINS, PAGE_ORIGIN } from '../pages/page-server.ts'
import type { Unsubscribe, WindowOptions } from '../runtime.ts'
import { keepMemory, type PageMemory } from './page-memory.ts'
import type { UnwrittenStorage } from './unwritten-storage.ts'

/** A page that the browser has just opened and that waits for the host. */
export interface NewPage {
  browser: BrowserProcess
  session: DevtoolsSession
  targetId: string
  /** Called when the window has closed, by whomever, or has ended with its browser. */
  onGone(listener: () => void): Unsubscribe
}

export interface PageListeners {
  onLoaded(): void
  /** Back or Forward has brought a page that the browser had kept as it was. It doesn't load again. */
  onReturned(): void
  /** The player has pressed Escape while the page was loading, which stops a browser from loading it. */
  onStopped(): void
  onLoadFailed(address: string): void
  onNavigated(): void
  /** Also told when the page changes its address by itself. */
  onRoute(path: string): void
  onWindowMessage(message: WindowMessage): void
  /** Whether the host is closing the window; the page can then no longer object. */
  isLeaving(): boolean
  /** The user closes the window, and the page holds something that would be lost. */
  onCloseRefused(): void
  /** The page wants to open an address outside of the application. */
  onOutsideAddress(address: string): void
}

/** A page that objects to being reloaded does so within this time. */
const GOING_MS = 1000

export const originOf = ({ captureDevices }: Pick<WindowOptions, 'captureDevices'>) =>
  captureDevices ? CAPTURE_ORIGINS[captureDevices] : PAGE_ORIGIN

function parseColor(color: string) {
  const [r = 0, g = 0, b = 0] = (/^#(..)(..)(..)$/.exec(color) ?? []).slice(1).map((part) => Number.parseInt(part, 16))
  return { r, g, b, a: 1 }
}

/** Reports links that would open a new window, because of how they were clicked or because they are inside a frame. */
async function followLinks(devtools: Devtools, session: DevtoolsSession, onLink: (address: string) => void) {
  session.on('Page.frameRequestedNavigation', ({ url, disposition }) => {
    if (disposition === 'newTab' || disposition === 'newWindow') onLink(url)
  })
  session.on('Target.attachedToTarget', ({ sessionId }) => {
    const frame = devtools.session(sessionId)
    frame.on('Page.windowOpen', ({ url, userGesture }) => userGesture && onLink(url))
    followLinks(devtools, frame, onLink).catch(() => {}) // it has gone again
  })
  const frames = { autoAttach: true, waitForDebuggerOnStart: false, flatten: true, filter: [{ type: 'iframe' }] }
  await Promise.all([session.send('Page.enable'), session.send('Target.setAutoAttach', frames)])
}

/** Sets a page up before its first document: bridge, guard against outside addresses, colour behind the page. */
export async function preparePage(
  { browser, session, targetId }: NewPage,
  options: WindowOptions,
  {
    bridge,
    hasOwnEdges,
    memory,
    unwritten,
  }: { bridge: BridgeTransport; hasOwnEdges: boolean; memory: PageMemory; unwritten: UnwrittenStorage },
  listeners: PageListeners,
): Promise<Unsubscribe> {
  const origin = originOf(options)
  const isOwn = (address: string) => URL.canParse(address) && new URL(address).origin === origin
  const isWindow = (frame: { id: string }) => frame.id === targetId
  const routeOf = (address: string) => address.slice(origin.length)
  let isComing = true

  session.on('Fetch.requestPaused', ({ requestId, request, frameId }) => {
    const mayGo = !isWindow({ id: frameId }) || isOwn(request.url)
    const answer = mayGo
      ? session.send('Fetch.continueRequest', { requestId })
      : session.send('Fetch.failRequest', { requestId, errorReason: 'Aborted' })
    answer.catch(() => {}) // the page has given up on it
    if (!mayGo) listeners.onOutsideAddress(request.url)
  })
  session.on('Page.windowOpen', ({ url }) => {
    if (isOwn(url)) void session.send('Page.navigate', { url }).catch(() => {})
    else listeners.onOutsideAddress(url)
  })
  session.on('Page.frameNavigated', ({ frame, type }) => {
    if (!isWindow(frame)) return
    const isBack = type === 'BackForwardCacheRestore'
    isComing = !frame.unreachableUrl && !isBack
    listeners.onNavigated()
    if (frame.unreachableUrl) listeners.onLoadFailed(frame.unreachableUrl)
    else if (isOwn(frame.url)) listeners.onRoute(routeOf(frame.url + (frame.urlFragment ?? '')))
    if (isBack) listeners.onReturned()
  })
  session.on('Page.navigatedWithinDocument', ({ frameId, url }) => {
    if (isWindow({ id: frameId }) && isOwn(url)) listeners.onRoute(routeOf(url))
  })
  session.on('Page.loadEventFired', () => {
    isComing = false
    listeners.onLoaded()
  })
  session.on('Page.frameStartedNavigating', ({ frameId, navigationType }) => {
    // Back stops the page that it leaves, which looks like Escape.
    if (isWindow({ id: frameId }) && navigationType === 'historyDifferentDocument') isComing = false
  })
  session.on('Page.frameStoppedLoading', ({ frameId }) => {
    if (isWindow({ id: frameId }) && isComing) listeners.onStopped()
  })
  let lastGoing = -Infinity
  const noteGoing = ({ frameId }: { frameId: string }) => {
    if (isWindow({ id: frameId })) lastGoing = performance.now()
  }
  session.on('Page.frameStartedLoading', noteGoing)
  session.on('Page.frameRequestedNavigation', noteGoing)
  session.on('Page.javascriptDialogOpening', ({ type }) => {
    const accept = listeners.isLeaving()
    // When a page is reloaded, the browser itself asks the player.
    const isReload = performance.now() - lastGoing < GOING_MS
    if (type !== 'beforeunload' || (isReload && !accept)) return
    session.send('Page.handleJavaScriptDialog', { accept }).then(
      () => accept || listeners.onCloseRefused(),
      () => {},
    )
  })
  session.on('Inspector.targetCrashed', () => listeners.onLoadFailed(origin))

  const connection: PageConnection = {
    session,
    frameId: targetId,
    windowName: options.name,
    object: options.bridge,
    answers: options.answers,
    hasOwnEdges,
    onWindowMessage: listeners.onWindowMessage,
  }
  await Promise.all([
    bridge.connect(connection),
    // Only for the client's page. Others that open at the same moment would put old values over its new ones.
    keepMemory(session, origin, memory, options.bridge === 'electronAPI' ? unwritten : undefined),
    followLinks(browser.devtools, session, (address) => isOwn(address) || listeners.onOutsideAddress(address)),
    session.send('Inspector.enable'),
    session.send('Fetch.enable', { patterns: [{ urlPattern: '*', resourceType: 'Document' }] }),
    // Makes the page draw before it is shown, although the browser considers it covered by the game.
    options.alwaysOnTop && session.send('Emulation.setFocusEmulationEnabled', { enabled: true }),
    options.backgroundColor &&
      session.send('Emulation.setDefaultBackgroundColorOverride', { color: parseColor(options.backgroundColor) }),
    session.send('Runtime.runIfWaitingForDebugger'),
  ])
  return () => bridge.disconnect(connection)
}
