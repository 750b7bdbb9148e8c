/*
 * Turns a sidecar command into an answer built from a window of the desktop and the process that
 * owns it. Lookups by process or program share one search, and window facts share one builder that
 * fills in blanks where there is no window. The only state kept between requests is the last game
 * window seen in front, so `restore-focus` moves the focus only after a `foreground` request has
 * found a game. Failures are thrown, and the caller has to turn them into an error reply.
 */
import { argList } from '../../media/tool/arg-list.ts'
import { isSameProgram } from '../../processes/program-name.ts'
import { type DesktopWindow, type DesktopWindows, monitorOf } from '../../runtime/windows/desktop.ts'
import { describeProcess, type ProcessDetails } from '../process-details.ts'
import type { SidecarAnswer, SidecarCommand, WindowInfo } from '../sidecar-protocol.ts'
import { grabWindow } from '../window-picture.ts'

/** Where the size stands in the file's head. */
const PNG_WIDTH = 16
const PNG_HEIGHT = 20

interface Target {
  pid?: number
  executable?: string
}

/** Answers each request from what the desktop shows at that moment. */
export function createWindowAnswers({
  desktop,
  findMediaTools,
}: {
  desktop: DesktopWindows
  findMediaTools: () => readonly string[]
}) {
  /** The window that gets the focus back after one of our own had it. */
  let lastGameWindow: number | undefined

  async function isAlive({ hwnd, pid, executable }: Target & { hwnd?: number }) {
    // Without a window number, any window of the process or program will do.
    if (hwnd === undefined) return !!(await findWindow({ ...(pid && { pid }), ...(executable && { executable }) }))
    const window = await desktop.read(hwnd)
    // A window's number may be given away again.
    return !!window && (pid === undefined || window.pid === pid)
  }

  /** The topmost window of a process, else of a program. */
  async function findWindow({ pid, executable }: Target) {
    const windows = await desktop.list()
    // `Promise.all` keeps the order of the list, so the first match below is also the topmost.
    const owned = await Promise.all(
      windows.map(async (window) => ({
        id: window.id,
        owner: window.pid ? await describeProcess(window.pid) : undefined,
      })),
    )
    // A matching pid wins even if another window of the same program lies higher. Without a pid
    // the first search finds nothing and the name decides.
    const found =
      owned.find(({ owner }) => pid && owner?.pid === pid) ??
      owned.find(({ owner }) => isSameProgram(owner?.executable, executable))
    // The window may have closed since it was listed; the search then counts as having found
    // nothing.
    const window = found && (await desktop.read(found.id))
    return window && { window, owner: found.owner }
  }

  async function windowInfo(window: DesktopWindow | undefined, owner: ProcessDetails | undefined): Promise<WindowInfo> {
    const monitor = window && monitorOf(window, await desktop.monitors())
    // One monitor fills both the game's and the window's fields; empty names and zeros stand for
    // none.
    const place = { device: monitor?.name ?? '', left: monitor?.left ?? 0, top: monitor?.top ?? 0 }
    return {
      processName: owner?.executable ?? '',
      title: window?.title ?? '',
      clientWidth: window?.width ?? 0,
      clientHeight: window?.height ?? 0,
      monitorDevice: place.device,
      monitorLeft: place.left,
      monitorTop: place.top,
      windowMonitorDevice: place.device,
      windowMonitorLeft: place.left,
      windowMonitorTop: place.top,
    }
  }

  async function picture(window: DesktopWindow | undefined): Promise<SidecarAnswer> {
    if (!window) throw new Error('there is no window to capture')
    const png = await grabWindow(desktop, findMediaTools(), window, argList`-f image2pipe -c:v png -`)
    // The size is read from the PNG itself, so it is that of the pixels taken, whatever size the
    // window reports.
    return {
      type: 'captured',
      width: png.readUInt32BE(PNG_WIDTH),
      height: png.readUInt32BE(PNG_HEIGHT),
      pngBase64: png.toString('base64'),
    }
  }

  async function foreground(): Promise<SidecarAnswer> {
    const window = await desktop.foreground()
    if (!window) return { type: 'foreground', ...(await windowInfo(undefined, undefined)), isGame: false }
    const owner = window.pid ? await describeProcess(window.pid) : undefined
    // Other windows in front leave the remembered one as it is, so the focus can still go back to
    // the game.
    if (owner?.isGame) lastGameWindow = window.id
    return {
      type: 'foreground',
      ...(await windowInfo(window, owner)),
      isGame: owner?.isGame ?? false,
      fullscreen: window.fullscreen,
      hwnd: window.id,
      ...(window.pid && { pid: window.pid }),
      ...(owner && { processPath: owner.path }),
    }
  }

  return async function answer(request: SidecarCommand): Promise<SidecarAnswer> {
    switch (request.cmd) {
      case 'foreground':
        return foreground()
      case 'capture':
        // `pid` and `executable` count only for the target `game`.
        return picture(request.target === 'game' ? (await findWindow(request))?.window : await desktop.foreground())
      case 'window-alive':
        return { type: 'windowalive', alive: await isAlive(request) }
      case 'game-window': {
        const found = await findWindow(request)
        const info = await windowInfo(found?.window, found?.owner)
        return { type: 'gamewindow', ...info, found: !!found, fullscreen: found?.window.fullscreen ?? false }
      }
      case 'restore-focus':
        if (lastGameWindow) await desktop.focus(lastGameWindow)
        return { type: 'focusrestored' }
      default:
        throw new Error('unknown command')
    }
  }
}
