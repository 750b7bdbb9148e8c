/*
 * Turns the callbacks of the game monitor and the overlay into calls on the recorder, the presence
 * services, the session watcher and the page. The monitor's verdict lives in inGame, set by
 * entered and cleared by left; between them whileInGame takes the current window and decides
 * whether the capture source must be planned anew. The overlay handlers never change inGame.
 * Services are looked up in neighbours at each use, so one that starts late is picked up and an
 * absent one is skipped.
 */
import type { ElevationBlock } from '../../../shared/bridge/shell.ts'
import { nameOfForeground } from '../../../shared/game-title.ts'
import type { ForegroundWindow, Neighbours } from '../neighbours.ts'
import type { WindowPlacement } from '../window/window-placement.ts'
import {
  createFullscreenFlip,
  createInjectionBlockedReturn,
  createWindowGone,
  sameProgram,
} from './foreground-tests.ts'

/** What the shell tells the page about games. */
export interface GameNews {
  armedChanged(): void
  gameLaunched(): void
  elevationBlocked(block: ElevationBlock): void
}

/** Joins the game monitor and the overlay to everything that follows the game. */
export interface GameWatch {
  /** The monitor's verdict alone. */
  isGameInFront(): boolean
  /** The monitor's verdict, or the overlay's. */
  isInGame(): boolean
  readonly monitor: {
    onInGameChanged(entered: boolean, window?: ForegroundWindow): void
    whileInGame(window: ForegroundWindow): Promise<void>
    isBufferScopedTo(executable: string): boolean
    onSessionGameChanged(window: ForegroundWindow): void
    /** Soon after a game was entered. */
    bannerFallback(): void
  }
  readonly overlay: {
    onActiveGameChanged(): Promise<void>
    onGameIdentified(): Promise<void>
    onGameExit(): void
    onElevationBlocked(game?: string): void
  }
}

export function createGameWatch(options: {
  neighbours: Neighbours
  placement: WindowPlacement
  news: GameNews
  /** A play session begins: what was held from the one before is out of date. */
  onEntered: () => void
}): GameWatch {
  const { neighbours, placement, news, onEntered } = options
  let inGame = false

  const injectionBlockedReturn = createInjectionBlockedReturn()
  const fullscreenFlip = createFullscreenFlip()
  const windowGone = createWindowGone({
    armedExecutable: () => neighbours.recorder?.armedWindowExecutable(),
    // activeGame is declared further down, so createWindowGone must not call this while it is
    // being built; it may run only once that declaration has been passed.
    activeGame: () => activeGame()?.executable,
    windowAlive: async (executable) => neighbours.sidecar?.windowAlive({ executable }),
  })

  const activeGame = () => neighbours.overlay?.getActiveGameProcess()
  const gameDetected = () => neighbours.overlay?.isGameDetected() ?? false

  // Undefined when there is no sidecar or its answer fails; the recorder is then called without a
  // window.
  const foreground = async () => neighbours.sidecar?.foreground().catch(() => undefined)

  function refreshPresence() {
    // Overlay events can come while the monitor sees no game; they must not publish a presence
    // then.
    if (!inGame) return
    const name = neighbours.overlay?.getActiveGameName()
    const path = neighbours.overlay?.getActiveGamePath()
    const held = neighbours.gameMonitor?.heldGameWindow()
    neighbours.discord?.setSession({ game: name })
    // The overlay's name comes first, then the window held by the monitor, marked fromWindow, and
    // last a game without a name. Discord gets only the overlay's name.
    if (name) neighbours.nowPlaying?.setSession({ game: name, ...(path && { exePath: path }) })
    else if (held)
      neighbours.nowPlaying?.setSession({
        game: nameOfForeground({ ...held, isGame: true }),
        fromWindow: true,
        ...(held.processPath && { exePath: held.processPath }),
      })
    else neighbours.nowPlaying?.setSession({ game: undefined })
  }

  function clearPresence() {
    neighbours.discord?.setSession(null)
    neighbours.nowPlaying?.setSession(null)
  }

  function replan(window: ForegroundWindow, why: string) {
    console.log(`[recorder] ${why}`)
    neighbours.recorder?.rearmCaptureSource(window, activeGame())
  }

  function entered(window?: ForegroundWindow) {
    // Set first, because refreshPresence returns early while it is false.
    inGame = true
    neighbours.hotkeys?.setInGame(true)
    console.log(`[game-monitor] entered a game (${window?.processName ?? 'no foreground'})`)
    neighbours.recorder?.arm(window, activeGame())
    refreshPresence()
    neighbours.vods?.noteGameChanged()
    news.gameLaunched()
    onEntered()
    neighbours.sessionWatcher?.entered(window ?? {})
  }

  function left() {
    inGame = false
    neighbours.hotkeys?.setInGame(false)
    console.log('[game-monitor] left the game')
    // What the three trackers noted of this game must not carry over into the next.
    injectionBlockedReturn.reset()
    fullscreenFlip.reset()
    windowGone.reset()
    neighbours.recorder?.disarm()
    clearPresence()
    // gameDetected may still be true here, since the overlay judges apart from the monitor.
    neighbours.clipFailures?.maybePrompt(gameDetected())
    void placement.undo()
    neighbours.sessionWatcher?.left()
  }

  async function whileInGame(window: ForegroundWindow) {
    void placement.poll(window)
    neighbours.sessionWatcher?.playing(window)
    neighbours.discord?.refresh()

    const game = activeGame()
    // The three tests run in this order and the first hit ends the round, so one call replans at
    // most once. A later tracker is not told of a round that an earlier one took.
    if (injectionBlockedReturn.note(game, window)) {
      if (gameDetected()) replan(window, 'the game is in the foreground — re-arming its capture source')
      if (game?.injectionBlocked) neighbours.captureBanners?.showHotkeyHint()
      return
    }
    if (fullscreenFlip.note(neighbours.recorder?.armedCaptureMode(), window)) {
      replan(window, 'the game changed display mode — re-planning its capture source')
      return
    }
    const gone = await windowGone.note(window.isGame || gameDetected())
    if (gone) replan(window, `${gone} has no window left — re-planning the capture source onto ${window.processName}`)
  }

  return {
    isGameInFront: () => inGame,
    isInGame: () => inGame || gameDetected(),
    monitor: {
      onInGameChanged: (isEntered, window) => (isEntered ? entered(window) : left()),
      whileInGame,
      isBufferScopedTo(executable) {
        const armed = neighbours.recorder?.armedWindowExecutable()
        // While nothing is armed, no executable matches.
        return armed !== undefined && sameProgram(armed, executable)
      },
      onSessionGameChanged(window) {
        console.log(`[recorder] ${window.processName} replaced the game — re-planning the capture source`)
        // gameChanged sets this apart from the replans that stay with the same game.
        neighbours.recorder?.rearmCaptureSource(window, activeGame(), { gameChanged: true })
        news.armedChanged()
        refreshPresence()
        neighbours.vods?.noteGameChanged()
      },
      bannerFallback() {
        // An absent overlay counts as not injected, so the hint is shown then too.
        if (!neighbours.overlay?.isGameInjected()) neighbours.captureBanners?.showHotkeyHint()
      },
    },
    overlay: {
      async onActiveGameChanged() {
        news.armedChanged()
        // Without a recorder the arguments are not evaluated, so the foreground is not asked for.
        // activeGame is read after the wait and so gives the game of that moment.
        neighbours.recorder?.arm(await foreground(), activeGame())
        refreshPresence()
        neighbours.vods?.noteGameChanged()
      },
      async onGameIdentified() {
        news.armedChanged()
        neighbours.recorder?.noteGameIdentified(await foreground(), activeGame())
        refreshPresence()
        neighbours.vods?.noteGameChanged()
      },
      onGameExit() {
        // With the sidecar available, the presence stays until the monitor reports that the game
        // was left.
        if (!neighbours.sidecar?.isAvailable()) clearPresence()
        neighbours.updater?.reevaluate()
      },
      onElevationBlocked: (game) => news.elevationBlocked({ blocked: true, game: game ?? null }),
    },
  }
}
