import { EventEmitter } from 'node:events'
import { writeFile } from 'node:fs/promises'
import { basename } from 'node:path'
import { BANNER_COLOR, bannerCells } from '../../shared/banner-shape.ts'
import { nameOfForeground } from '../../shared/game-title.ts'
import { argList } from '../media/tool/arg-list.ts'
import type { AppWindow, Rectangle, Windows } from '../runtime/runtime.ts'
import { type DesktopWindow, type DesktopWindows, monitorOf } from '../runtime/windows/desktop.ts'
import { cornerInPoints } from '../runtime/windows/places.ts'
import type { OverlayEvents, OverlayGameInfo, OverlayPackage, OverlayWindowOptions } from './game-platform.ts'
import type { GameLaunches, RunningGame } from './game-launches.ts'
import { isSampleGame } from './process-details.ts'
import { SAMPLE_GAME_ID } from './sample-game/sample-match.ts'
import { grabWindow } from './window-picture.ts'

const LOOK_AT_SIZE_MS = 2_000
/** The player may still want a clip of a game that has just ended, also with another one open. */
const STAYS_AFTER_END_MS = 3_000

interface ActiveGame {
  game: RunningGame
  injected: boolean
  window?: DesktopWindow
  scale: number
}

interface LocalOverlayOptions {
  games: GameLaunches
  desktop: DesktopWindows
  findMediaTools: () => readonly string[]
  windows: Pick<Windows, 'open' | 'displays'>
}

/** An overlay without a hook into the game: its windows lie on top of the game's own. */
export function createLocalOverlay({
  games,
  desktop,
  findMediaTools,
  windows,
}: LocalOverlayOptions): OverlayPackage & { stop(): void } {
  const events = new EventEmitter<OverlayEvents>()
  let active: ActiveGame | undefined
  let leaving: NodeJS.Timeout | undefined
  let registered = false

  function enter(game: RunningGame) {
    if (!registered || leaving || active?.game.pid === game.pid) return
    const launched: ActiveGame = { game, injected: false, scale: 1 }
    active = launched
    void followSize()
    const inject = () => {
      if (active !== launched || launched.injected) return
      launched.injected = true
      events.emit('game-injected', describe(game))
      if (game.hasMoreRights) events.emit('game-injection-error', describe(game), new Error('the game is elevated'))
    }
    events.emit('game-launched', { inject: () => void setImmediate(inject), dismiss() {} }, describe(game))
  }

  const monitors = () => desktop.monitors().catch(() => [])
  async function followSize() {
    const current = active
    const window = current && (await desktop.read(current.game.windowId).catch(() => undefined))
    if (!window || window.minimized) return
    current.window = window
    current.scale = monitorOf(window, await monitors())?.scale ?? 1
  }
  /** Where the game's picture begins, for a window of the browser. */
  async function gameCorner() {
    const window = active?.window
    return window ? cornerInPoints(window, await monitors(), await windows.displays()) : { x: 0, y: 0 }
  }
  const sizeTimer = setInterval(() => void followSize(), LOOK_AT_SIZE_MS)
  sizeTimer.unref()

  games.on('played', enter)
  function leave({ game, injected }: ActiveGame) {
    leaving = undefined
    active = undefined
    // Before the end of the old game is reported, so that listeners switch to the next game instead of seeing none.
    if (games.played) enter(games.played)
    events.emit('game-exit', describe(game), injected)
  }
  games.on('exited', (game) => {
    if (active?.game.pid !== game.pid) return
    if (games.played) leaving = setTimeout(leave, STAYS_AFTER_END_MS, active)
    else leave(active)
  })

  return {
    on: (name, listener) => (events as EventEmitter).on(name, listener),
    removeListener: (name, listener) => (events as EventEmitter).removeListener(name, listener),
    registerGames() {
      registered = true
      // A game may have been running before; its launch is told once listeners are there.
      setImmediate(() => games.played && !active && enter(games.played))
    },
    createWindow: async (options) => ({ window: createOverlayWindow(options, await gameCorner(), windows.open) }),
    getActiveGameInfo() {
      if (!active) return undefined
      const { game, window, scale } = active
      const size = window && { width: window.width / scale, height: window.height / scale }
      return { gameInfo: describe(game), ...(size && { gameWindowInfo: { size } }) }
    },
    async takeScreenshot(path) {
      const window = active && (await desktop.read(active.game.windowId))
      if (!window) throw new Error('there is no game to take a picture of')
      await writeFile(
        path,
        await grabWindow(desktop, findMediaTools(), window, argList`-f image2pipe -c:v mjpeg -q:v 2 -`),
      )
    },
    stop() {
      clearInterval(sizeTimer)
      clearTimeout(leaving)
    },
  }
}

/** Of other games no events tell. */
const NO_EVENTS_ID = 0

const describe = ({ title, executable, pid, path }: RunningGame): OverlayGameInfo => ({
  id: isSampleGame(executable) ? SAMPLE_GAME_ID : NO_EVENTS_ID,
  name: nameOfForeground({ isGame: true, title, processName: executable }),
  type: 'Game',
  supported: true,
  processInfo: { pid, fullPath: path },
  flags: { OOPO: false },
})

/** Positions count from the game's corner; the window itself lies on the desktop, and is there once its page loads. */
function createOverlayWindow(
  options: OverlayWindowOptions,
  corner: Pick<Rectangle, 'x' | 'y'>,
  openWindow: Windows['open'],
) {
  let window: AppWindow | undefined
  const closed = new EventEmitter()
  return {
    async loadFile(page: string, { query = {} }: { query?: Readonly<Record<string, string>> } = {}) {
      const opened = openWindow({
        name: options.name,
        path: `/pages/${basename(page)}?${new URLSearchParams({ ...query, cut: '1' })}`,
        width: options.width,
        height: options.height,
        x: corner.x + options.x,
        y: corner.y + options.y,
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
