import { createNews, type Listen } from '../../../shared/news.ts'
import type { AppWindow, WindowOptions, Windows } from '../../runtime/runtime.ts'

export const MAIN_WINDOW = 'main'
const LOAD_RETRIES = 3
const RETRY_STEP_MS = 400
/** The load was given up for another one. */
const ABORTED = -3

const OPTIONS: WindowOptions = {
  name: MAIN_WINDOW,
  path: '/',
  bridge: 'electronAPI',
  width: 1280,
  height: 800,
  minWidth: 960,
  minHeight: 600,
  frameless: true,
  backgroundColor: '#0a0a0a',
}

/** The window with the client in it. It may be absent at any time. */
export interface MainWindow {
  readonly current: AppWindow | undefined
  /** Whether a page has loaded that receives messages. */
  readonly isPageReady: boolean
  open(options: { show: boolean }): AppWindow
  /** Opens it if it is absent, and puts it before everything else. */
  bringForward(): Promise<void>
  /** A new page is there and listens. */
  onPageLoaded: Listen<void>
  /** A page that was left before is back, and goes on listening. */
  onPageReturned: Listen<void>
  /** The page has gone, and receives no more messages. */
  onPageLeft: Listen<void>
  onMaximizeChanged: Listen<boolean>
  onForegroundChanged: Listen<boolean>
  onClosed: Listen<void>
}

export function createMainWindow({
  windows,
  isQuitting,
  schedule = (task, afterMs) => void setTimeout(task, afterMs),
}: {
  windows: Pick<Windows, 'open'>
  isQuitting: () => boolean
  schedule?: (task: () => void, afterMs: number) => void
}): MainWindow {
  const pageLoaded = createNews()
  const pageReturned = createNews()
  const pageLeft = createNews()
  const maximizeChanged = createNews<boolean>()
  const foregroundChanged = createNews<boolean>()
  const closed = createNews()
  let current: AppWindow | undefined
  let isPageReady = false
  let retries = 0
  /** The browser shows its own page about the failure, which loads like any other. */
  let hasFailed = false

  function leavePage() {
    isPageReady = false
    pageLeft.tell()
  }

  function open({ show }: { show: boolean }) {
    const window = windows.open({ ...OPTIONS, show })
    current = window
    if (!show) void window.hide() // loaded all the same: the page renews the sign-in and receives notifications

    window.on('loaded', () => {
      if (hasFailed) return
      retries = 0
      isPageReady = true
      pageLoaded.tell()
    })
    window.on('returned', pageReturned.tell)
    window.on('load-failed', ({ address, code, description }) => {
      if (code === ABORTED) return
      hasFailed = true
      console.warn(`Main window failed to load ${address} ${description} (${code})`)
      retries += 1
      if (retries > LOAD_RETRIES) {
        // After the last attempt, the window is shown all the same, so that the player sees what failed.
        if (show && retries === LOAD_RETRIES + 1) void window.show()
        return
      }
      schedule(() => {
        if (!isQuitting() && !window.isClosed) void window.load()
      }, RETRY_STEP_MS * retries)
    })
    window.on('navigated', () => {
      hasFailed = false
      leavePage()
    })
    window.on('maximize', () => maximizeChanged.tell(true))
    window.on('unmaximize', () => maximizeChanged.tell(false))
    window.on('hide', () => foregroundChanged.tell(false))
    window.on('focus', () => foregroundChanged.tell(true))
    window.on('closed', () => {
      current = undefined
      closed.tell()
    })
    return window
  }

  return {
    get current() {
      return current
    },
    get isPageReady() {
      return isPageReady
    },
    open,
    async bringForward() {
      await (current ?? open({ show: true })).show()
    },
    onPageLoaded: pageLoaded.listen,
    onPageReturned: pageReturned.listen,
    onPageLeft: pageLeft.listen,
    onMaximizeChanged: maximizeChanged.listen,
    onForegroundChanged: foregroundChanged.listen,
    onClosed: closed.listen,
  }
}
