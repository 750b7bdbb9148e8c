import { gameState } from '../../shared/bridge/game-state.ts'
import { capture } from '../../shared/bridge/shell.ts'
import { createNews } from '../../shared/news.ts'
import { type GameMonitor, startGameMonitor } from '../capture/following/game-monitor.ts'
import { createGameWatch, type GameWatchOptions } from '../capture/following/game-watch.ts'
import { createHeldSessionReview } from '../capture/following/session-review.ts'
import { createWindowPlacement } from '../capture/following/window-placement.ts'
import { createClipGames } from '../capture/games/clip-games.ts'
import { createNowPlayingReporter } from '../capture/games/now-playing.ts'
import type { CaptureBanners } from '../capture/overlay/capture-banners.ts'
import type { CaptureSidecar } from '../capture/sidecar/capture-sidecar.ts'
import { createPlaySessions } from '../library/captures/play-sessions.ts'
import { buildSessionReview } from '../library/captures/session-review.ts'
import { createDiscordPresence } from '../platform/discord/presence.ts'
import { isRunning } from '../processes/is-running.ts'
import type { Host } from './host.ts'
import type { LibraryPart } from './library.ts'

export type FollowingPart = ReturnType<typeof createFollowingPart>

interface FollowingOptions extends Pick<GameWatchOptions, 'recorder' | 'overlay'> {
  sidecar: CaptureSidecar
  banners: CaptureBanners
}

/** Notices when the player is in a game, and lets the recorder, the window and the player's friends follow. */
export function createFollowingPart(host: Host, libraryPart: LibraryPart, options: FollowingOptions) {
  const { runtime, configuration, settings, tokens, mainWindow, isQuitting } = host
  const { bridge, windows } = runtime
  const { library, gameCatalogue, gameIcons, chosenGames } = libraryPart
  const { recorder, overlay, sidecar, banners } = options
  const inGameChanged = createNews<boolean>()
  const gameInViewChanged = createNews<boolean>()
  const gameChanged = createNews()
  const gameExited = createNews()
  let monitor: GameMonitor | undefined

  const nowPlaying = createNowPlayingReporter({
    serviceUrl: configuration.serviceUrl,
    accessToken: tokens.accessToken,
    isEnabled: () => settings.get('nowPlayingEnabled'),
    catalogue: gameCatalogue,
  })
  const discord = createDiscordPresence({
    applicationId: configuration.discordApplicationId,
    logoUrl: `${configuration.siteUrl}/presence-logo.png`,
    siteUrl: configuration.siteUrl,
    isEnabled: () =>
      recorder()?.isBufferArmed() === true && settings.get('discordActivityEnabled') && settings.get('clippingEnabled'),
  })
  const placement = createWindowPlacement({
    windows,
    mainWindow: () => mainWindow.current ?? mainWindow.open({ show: false }),
    isEnabled: () => settings.get('moveToSecondScreenInGame'),
    isQuitting,
    activeGame: () => overlay()?.getActiveGameProcess(),
    findGameWindow: sidecar.gameWindow,
  })
  const sessionReview = createHeldSessionReview({
    announce() {
      bridge.send(gameState.onSessionReviewReady, undefined)
      void mainWindow.bringForward()
    },
  })
  const playSessions = createPlaySessions({
    isProcessRunning: isRunning,
    isCapturing: () => library.processing.list().some(({ stage }) => stage === 'capturing'),
    isInGame: () => gameWatch.isInGame(),
    onEnded(session) {
      if (isQuitting() || !settings.get('sessionReviewEnabled')) return
      const review = buildSessionReview(
        session,
        library.getClips(),
        (path) => library.readManifest(path)?.moments ?? [],
      )
      if (review) sessionReview.offer(review)
    },
  })
  const heldGameWindow = () => monitor?.heldGameWindow()
  const clipGames = createClipGames({
    overlayGame: () => ({ name: overlay()?.getActiveGameName(), path: overlay()?.getActiveGamePath() }),
    foreground: sidecar.foreground,
    heldGame: heldGameWindow,
    catalogue: gameCatalogue,
    icons: gameIcons,
    chosenFor: chosenGames.chosenFor,
  })
  const gameWatch = createGameWatch({
    recorder,
    overlay,
    sidecar,
    heldGameWindow,
    discord,
    nowPlaying,
    placement,
    news: {
      armedChanged() {
        bridge.send(gameState.onArmedGameChanged, undefined)
        gameChanged.tell()
      },
      gameLaunched() {
        bridge.send(gameState.onGameLaunched, undefined)
        gameChanged.tell()
      },
      gameLeft: () => bridge.send(gameState.onGameLeft, undefined),
      elevationBlocked: (block) => bridge.send(capture.onElevationBlocked, block),
    },
    showHotkeyHint: banners.showHotkeyHint,
    onEntered(game) {
      sessionReview.drop()
      playSessions.entered(game)
      inGameChanged.tell(true)
    },
    onPlaying: playSessions.playing,
    onLeft() {
      playSessions.left()
      inGameChanged.tell(false)
    },
    onGameExit: gameExited.tell,
  })

  /** While something is being captured, its own window may be in front of the game. */
  function start(isCapturing: () => boolean) {
    monitor = startGameMonitor({
      sidecar,
      isBusy: () => isCapturing() || banners.isOpening(),
      overlaySeesGame: () => overlay()?.isGameDetected() ?? false,
      isOverlayGame: (pid) => overlay()?.getActiveGameProcess()?.pid === pid,
      onGameInViewChanged(isInView) {
        if (!isInView) banners.close()
        gameInViewChanged.tell(isInView)
      },
      ...gameWatch.monitor,
    })
  }

  return {
    gameWatch,
    /** The player has entered a game, or left it. */
    onInGameChanged: inGameChanged.listen,
    /** The player looks at the game, or away from it while it may still run. */
    onGameInViewChanged: gameInViewChanged.listen,
    /** Another game is played, or the same one is now known by its name. */
    onGameChanged: gameChanged.listen,
    /** The overlay saw a game's end. */
    onGameExited: gameExited.listen,
    heldGameWindow,
    /** Nothing while no game is played. */
    currentGame: async () => (gameWatch.isInGame() ? (await clipGames.resolveClipGame())?.name : undefined),
    clipGames,
    playSessions,
    sessionReview,
    discord,
    nowPlaying,
    undoWindowPlacement: () => void placement.undo(),
    start,
    stops: { gameMonitor: () => monitor?.stop(), discord: discord.stop, nowPlaying: nowPlaying.stop },
  }
}
