import type { ElevationBlock } from '../../../shared/bridge/shell.ts'
import { nameOfForeground } from '../../../shared/game-title.ts'
import type { DiscordPresence } from '../../platform/discord/presence.ts'
import { isSameProgram } from '../../processes/program-name.ts'
import type { NowPlayingReporter } from '../games/now-playing.ts'
import type { OverlayService } from '../overlay/overlay-service.ts'
import type { RecorderService } from '../recorder/recorder-service.ts'
import type { CaptureSidecar } from '../sidecar/capture-sidecar.ts'
import { createFullscreenFlip, createInjectionBlockedReturn, createWindowGone } from './foreground-tests.ts'
import type { ForegroundWindow, HeldGameWindow } from './game-monitor.ts'
import type { WindowPlacement } from './window-placement.ts'

/** What the page is told about games. */
interface GameNews {
  armedChanged(): void
  gameLaunched(): void
  gameLeft(): void
  elevationBlocked(block: ElevationBlock): void
}

interface PlayedGame {
  pid: number | undefined
}

export interface GameWatchOptions {
  /** Undefined until it has started. */
  recorder: () => RecorderService | undefined
  overlay: () => OverlayService | undefined
  sidecar: Pick<CaptureSidecar, 'isAvailable' | 'foreground' | 'windowAlive'>
  heldGameWindow: () => HeldGameWindow | undefined
  discord: Pick<DiscordPresence, 'setSession' | 'refresh'>
  nowPlaying: Pick<NowPlayingReporter, 'setSession'>
  placement: WindowPlacement
  news: GameNews
  /** Reminds the player of the capture keys. */
  showHotkeyHint: () => void
  onEntered: (game: PlayedGame) => void
  /** Every two seconds, until the player has left. */
  onPlaying: (game: PlayedGame) => void
  onLeft: () => void
  /** The overlay saw the game's end. */
  onGameExit: () => void
}

/** Joins the game monitor and the overlay to everything that follows the game. */
export interface GameWatch {
  /** The monitor's verdict alone. */
  isGameInFront(): boolean
  /** The monitor's verdict, or the overlay's. */
  isInGame(): boolean
  /** The player is in a game, or a game is being recorded. */
  isPlaying(): boolean
  /** The running game, if it has more rights than this program, so that it can't be captured. */
  elevationBlock(): ElevationBlock
  /** The player has switched clipping on or off, maybe in the middle of a game. */
  clippingSwitched(on: boolean): void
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

export function createGameWatch(options: GameWatchOptions): GameWatch {
  const { recorder, overlay, sidecar, discord, nowPlaying, placement, news, showHotkeyHint } = options
  let inGame = false
  /** The game's window as it was last in front. */
  let gameWindow: ForegroundWindow | undefined

  const activeGame = () => overlay()?.getActiveGameProcess()
  const gameDetected = () => overlay()?.isGameDetected() ?? false
  const playedGame = () => ({ pid: gameWindow?.pid ?? activeGame()?.pid })
  const foreground = () => sidecar.foreground().catch(() => undefined)

  const injectionBlockedReturn = createInjectionBlockedReturn()
  const fullscreenFlip = createFullscreenFlip()
  const windowGone = createWindowGone({
    armedExecutable: () => recorder()?.armedWindowExecutable(),
    activeGame: () => activeGame()?.executable,
    windowAlive: (executable) => sidecar.windowAlive({ executable }),
  })

  /** Tells the player's profile and Discord what is being played. */
  function refreshPresence() {
    if (!inGame) return
    const name = overlay()?.getActiveGameName()
    const path = overlay()?.getActiveGamePath()
    const held = options.heldGameWindow()
    discord.setSession({ game: name })
    if (name) nowPlaying.setSession({ game: name, ...(path && { exePath: path }) })
    else if (held)
      nowPlaying.setSession({
        game: nameOfForeground({ ...held, isGame: true }),
        fromWindow: true,
        ...(held.processPath && { exePath: held.processPath }),
      })
    else nowPlaying.setSession({ game: undefined })
  }

  function clearPresence() {
    discord.setSession(null)
    nowPlaying.setSession(null)
  }

  function replan(window: ForegroundWindow, why: string) {
    console.log(`[recorder] ${why}`)
    recorder()?.rearmCaptureSource(window, activeGame())
  }

  function noteWindow(window: ForegroundWindow | undefined) {
    if (window?.isGame) gameWindow = window
  }

  function entered(window?: ForegroundWindow) {
    inGame = true
    noteWindow(window)
    options.onEntered(playedGame())
    console.log(`[game-monitor] entered a game (${window?.processName ?? 'no foreground'})`)
    recorder()?.arm(window, activeGame())
    refreshPresence()
    news.gameLaunched()
  }

  function left() {
    inGame = false
    gameWindow = undefined
    options.onLeft()
    console.log('[game-monitor] left the game')
    injectionBlockedReturn.reset()
    fullscreenFlip.reset()
    windowGone.reset()
    recorder()?.disarm()
    clearPresence()
    void placement.undo()
    news.gameLeft()
  }

  async function whileInGame(window: ForegroundWindow) {
    noteWindow(window)
    void placement.poll(window)
    options.onPlaying(playedGame())
    discord.refresh()

    const game = activeGame()
    if (injectionBlockedReturn.note(game, window)) {
      if (gameDetected()) replan(window, 'the game is in the foreground — re-arming its capture source')
      if (game?.injectionBlocked) showHotkeyHint()
      return
    }
    if (fullscreenFlip.note(recorder()?.armedCaptureMode(), window)) {
      replan(window, 'the game changed display mode — re-planning its capture source')
      return
    }
    const gone = await windowGone.note(window.isGame || gameDetected())
    if (gone) replan(window, `${gone} has no window left — re-planning the capture source onto ${window.processName}`)
  }

  return {
    isGameInFront: () => inGame,
    isInGame: () => inGame || gameDetected(),
    isPlaying: () =>
      activeGame() !== undefined || (inGame && sidecar.isAvailable()) || (recorder()?.isBufferArmed() ?? false),
    elevationBlock: () => ({
      blocked: overlay()?.isElevationBlocked() ?? false,
      game: overlay()?.getElevationBlockedGame() ?? null,
    }),
    clippingSwitched(on) {
      if (!on) recorder()?.disarm()
      // Not for the window in front: that is Kestova's own, in which the setting was changed.
      else if (inGame) recorder()?.arm(gameWindow, activeGame())
    },
    monitor: {
      onInGameChanged: (isEntered, window) => (isEntered ? entered(window) : left()),
      whileInGame,
      isBufferScopedTo: (executable) => isSameProgram(recorder()?.armedWindowExecutable(), executable),
      onSessionGameChanged(window) {
        console.log(`[recorder] ${window.processName} replaced the game — re-planning the capture source`)
        recorder()?.rearmCaptureSource(window, activeGame(), { gameChanged: true })
        news.armedChanged()
        refreshPresence()
      },
      bannerFallback() {
        if (!overlay()?.isGameInjected()) showHotkeyHint()
      },
    },
    overlay: {
      async onActiveGameChanged() {
        news.armedChanged()
        const window = await foreground()
        const game = activeGame()
        if (game) recorder()?.arm(window, game) // else it has ended meanwhile
        refreshPresence()
      },
      async onGameIdentified() {
        news.armedChanged()
        recorder()?.noteGameIdentified(await foreground(), activeGame())
        refreshPresence()
      },
      onGameExit() {
        if (!sidecar.isAvailable()) clearPresence()
        options.onGameExit()
      },
      onElevationBlocked: (game) => news.elevationBlocked({ blocked: true, game: game ?? null }),
    },
  }
}
