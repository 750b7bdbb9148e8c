import { EventEmitter } from 'node:events'
import { basename } from 'node:path'
import { BANNER_COLOR, bannerCells } from '../../shared/banner-shape.ts'
import { nameOfForeground } from '../../shared/game-title.ts'
import type { AppWindow, WindowOptions } from '../runtime/runtime.ts'
import type { DesktopWindow, DesktopWindows } from '../runtime/windows/desktop.ts'
import type { OverlayEvents, OverlayGameInfo, OverlayPackage, OverlayWindowOptions } from './game-platform.ts'
import type { GameLaunches, RunningGame } from './game-launches.ts'
import { grabWindow } from './window-picture.ts'

const LOOK_AT_SIZE_MS = 2_000

interface LocalOverlayOptions {
  games: GameLaunches
  desktop: DesktopWindows
  ffmpegPath: string | undefined
  /** Opens a window of the desktop runtime. */
  openWindow: (options: WindowOptions) => AppWindow
}

/** An overlay without a hook into the game: its windows lie on top of the game's own. */
export function createLocalOverlay({
  games,
  desktop,
  ffmpegPath,
  openWindow,
}: LocalOverlayOptions): OverlayPackage & { stop(): void } {
  const events = new EventEmitter<OverlayEvents>()
  let active: { game: RunningGame; injected: boolean; window: DesktopWindow | undefined } | undefined
  let registered = false

  function enter(game: RunningGame) {
    if (!registered || active?.game.pid === game.pid) return
    const launched = { game, injected: false, window: undefined }
    active = launched
    void followSize()
    const inject = () => {
      if (active !== launched || launched.injected) return
      launched.injected = true
      events.emit('game-injected', describe(game))
    }
    events.emit('game-launched', { inject: () => void setImmediate(inject), dismiss() {} }, describe(game))
  }

  async function followSize() {
    const current = active
    if (current) current.window = (await desktop.read(current.game.windowId).catch(() => undefined)) ?? current.window
  }
  const sizeTimer = setInterval(() => void followSize(), LOOK_AT_SIZE_MS)
  sizeTimer.unref()

  games.on('played', enter)
  games.on('exited', (game) => {
    const injected = active?.game.pid === game.pid && active.injected
    if (active?.game.pid === game.pid) active = undefined
    // Told first, so that whoever follows the game changes over to the next one instead of losing it.
    if (games.played) enter(games.played)
    if (registered) events.emit('game-exit', describe(game), injected)
  })

  return {
    on: (name, listener) => (events as EventEmitter).on(name, listener),
    removeListener: (name, listener) => (events as EventEmitter).removeListener(name, listener),
    registerGames() {
      registered = true
      // A game may have been running before; its launch is told once listeners are there.
      setImmediate(() => games.played && !active && enter(games.played))
    },
    createWindow: async (options) => ({ window: createOverlayWindow(options, active?.window, openWindow) }),
    getActiveGameInfo() {
      if (!active) return undefined
      const { width, height } = active.window ?? {}
      return {
        gameInfo: describe(active.game),
        ...(width && height && { gameWindowInfo: { size: { width, height } } }),
      }
    },
    async takeScreenshot(path) {
      const window = active && (await desktop.read(active.game.windowId))
      if (!window || !ffmpegPath) throw new Error('there is no game to take a picture of')
      await grabWindow(desktop, ffmpegPath, window, ['-q:v', '2', '-y', path])
    },
    stop: () => clearInterval(sizeTimer),
  }
}

const describe = ({ title, executable, pid, path }: RunningGame): OverlayGameInfo => ({
  name: nameOfForeground({ isGame: true, title, processName: executable }),
  type: 'Game',
  supported: true,
  processInfo: { pid, fullPath: path },
  flags: { OOPO: false },
})

/** Positions are the game's; the window itself lies on the desktop, and is there as soon as its page loads. */
function createOverlayWindow(
  options: OverlayWindowOptions,
  game: DesktopWindow | undefined,
  openWindow: LocalOverlayOptions['openWindow'],
) {
  let window: AppWindow | undefined
  const closed = new EventEmitter()
  return {
    async loadFile(page: string, { query = {} }: { query?: Readonly<Record<string, string>> } = {}) {
      const opened = openWindow({
        name: options.name,
        title: options.name,
        path: `/pages/${basename(page)}?${new URLSearchParams({ ...query, cut: '1' })}`,
        width: options.width,
        height: options.height,
        x: (game?.left ?? 0) + options.x,
        y: (game?.top ?? 0) + options.y,
        frameless: true,
        alwaysOnTop: true,
        focusable: false,
        skipTaskbar: true,
        // No window here can be seen through; the one page that lies over games has a known outline.
        ...(options.transparent
          ? { transparent: true, shape: bannerCells, backgroundColor: BANNER_COLOR }
          : options.backgroundColor && { backgroundColor: options.backgroundColor }),
        passThrough: options.passthrough === 'passThrough',
      })
      window = opened
      opened.on('closed', () => closed.emit('closed'))
      await new Promise<void>((loaded, failed) => {
        opened.on('loaded', () => loaded())
        opened.on('load-failed', ({ description }) => failed(new Error(description)))
        opened.on('closed', () => failed(new Error('the window was closed')))
      })
    },
    show: () => void window?.show({ focus: false }),
    close: () => void window?.close(),
    on: (name: 'closed', listener: () => void) => closed.on(name, listener),
  }
}
