import { join } from 'node:path'
import { gameState } from '../../shared/bridge/game-state.ts'
import { diagnostics } from '../../shared/bridge/shell.ts'
import { createCaptureActions } from '../capture/actions/capture-actions.ts'
import { createAutoClips } from '../capture/auto-clips/auto-clips.ts'
import { createClipDiagnostics } from '../capture/diagnostics/clip-diagnostics.ts'
import { startGepService, type GepService } from '../capture/events/game-event-service.ts'
import { watchPackageEvents } from '../capture/events/package-versions.ts'
import { createNowPlayingReporter } from '../capture/games/now-playing.ts'
import { createHotkeyHandlers } from '../capture/input/hotkey-handlers.ts'
import { createHotkeys } from '../capture/input/hotkeys.ts'
import { createInputReader } from '../capture/input/input-reader.ts'
import { createCaptureBanners } from '../capture/overlay/capture-banners.ts'
import { type OverlayService, startOverlayService } from '../capture/overlay/overlay-service.ts'
import { createSnipOverlay } from '../capture/overlay/snip-overlay.ts'
import { startGameMonitor } from '../capture/recorder/game-monitor.ts'
import { createMicrophoneProbe } from '../capture/recorder/microphone-probe.ts'
import { type RecorderService, startRecorderService } from '../capture/recorder/recorder-service.ts'
import { createCaptureSidecar } from '../capture/sidecar/capture-sidecar.ts'
import { processCapturedClip } from '../library/captures/capture-intake.ts'
import { createFeedPosts } from '../library/cloud/feed-posts.ts'
import { micTracks } from '../media/sound/mic-remix.ts'
import { probeStreams } from '../media/tool/probe-streams.ts'
import { createDiscordPresence } from '../platform/discord/presence.ts'
import { createKeyHook } from '../platform/key-hook.ts'
import { createLocalPlatform } from '../platform/local-platform.ts'
import { locateSidecar, type SidecarName } from '../platform/sidecar-process.ts'
import { startService } from '../shell/start/start-service.ts'
import type { Host } from './host.ts'
import type { LibraryPart } from './library.ts'

export type CapturePart = ReturnType<typeof createCapturePart>

/** Everything between a game in the foreground and a new file in the library. */
export function createCapturePart(host: Host, { library, folders, ffmpegPath, service, ...games }: LibraryPart) {
  const { runtime, configuration, flags, project, settings, tokens, account, mainWindow, gameWatch, neighbours } = host
  const { app, bridge, notices, windows } = runtime
  const { serviceUrl, siteUrl, packageServerUrl } = configuration
  const { accessToken } = tokens
  const { userData, temp, application } = app.folders
  const { clipGames, gameCatalogue } = games
  const record = host.captureActions.record

  const platform = createLocalPlatform({
    version: app.version,
    userData,
    ffmpegPath,
    openWindow: windows.open,
  })
  const clipFailures = createClipDiagnostics({
    userDataFolder: userData,
    appVersion: app.version,
    runtime: 'desktop',
    service,
    hasAccount: account.hasAccount,
    isWindowInView: () => mainWindow.current?.isVisible === true && !mainWindow.current.isMinimized,
    prompt: (failures) => bridge.send(diagnostics.onPrompt, failures),
  })
  const nowPlaying = createNowPlayingReporter({
    serviceUrl,
    accessToken,
    isEnabled: () => settings.get('nowPlayingEnabled'),
    catalogue: gameCatalogue,
  })
  const discord = createDiscordPresence({
    applicationId: configuration.discordApplicationId,
    logoUrl: `${siteUrl}/presence-logo.png`,
    siteUrl,
    isEnabled: () =>
      neighbours.recorder?.isBufferArmed() === true &&
      settings.get('discordActivityEnabled') &&
      settings.get('clippingEnabled'),
  })

  const locate = (name: SidecarName) => () =>
    locateSidecar(name, { packaged: app.packaged, resources: project, application })
  const sidecar = createCaptureSidecar({ locate: locate('kestova-desktop-capture') })
  const padMonitor = createInputReader({ locate: locate('kestova-input') })
  const hotkeys = createHotkeys({
    hook: createKeyHook(),
    reader: padMonitor,
    settings,
    bridge,
    report: record,
    onAction: (action, used) => void actions.run(action, used),
  })

  let recorder: RecorderService | undefined
  let overlay: OverlayService | undefined
  let gameEvents: GepService | undefined
  const banners = createCaptureBanners({
    windows,
    overlay: () => overlay,
    settings,
    labelsOf: hotkeys.labelsOf,
    findPlayer: sidecar.foreground,
  })
  const snipOverlay = createSnipOverlay({
    windows,
    bridge,
    findPlayer: sidecar.foreground,
    saveEdits: library.saveSnipEdits,
    post: createFeedPosts(service).postScreenshot,
    tempFolder: temp,
    restoreFocus: sidecar.restoreFocus,
  })

  /** The stream that holds the microphone alone. */
  const probeMicTrack = async (path: string) =>
    ffmpegPath ? micTracks(await probeStreams(ffmpegPath, path))?.micIndex : undefined
  const actions = createCaptureActions({
    recorder: () => recorder,
    overlay: () => overlay,
    sidecar,
    banners,
    snipOverlay,
    settings,
    jobs: library.processing,
    takeIn: (clip, jobId) =>
      processCapturedClip(
        {
          finalize: library.finalizeCapturedClip,
          onPromoted: (path) => library.processing.setFile(jobId, path),
          onRecorded: () => neighbours.achievements?.recordClip(),
          resolveGame: clipGames.resolveClipGame,
          resolveUgc: library.nameExperience,
          probeMicTrack,
          describeClip: library.describeClip,
          onClipWritten: library.onClipWritten,
          currentSession: () => gameEvents?.currentSession(),
          currentMatch: () => gameEvents?.currentMatch(),
          currentUgc: () => gameEvents?.currentUgc(),
          collectMoments: (startMs, endMs) => gameEvents?.collectClipMoments(startMs, endMs) ?? [],
          traceClipWindow: (trace) => gameEvents?.traceClipWindow(trace),
        },
        clip,
      ),
    saveScreenshot: library.recordCapture,
    clipsFolder: folders.clips,
    notify: (body) => notices.show({ title: 'Kestova', body }),
    record,
    captureClipFailure: clipFailures.captureClipFailure,
    lockReason: () => host.captureLock.reason,
    isInGame: gameWatch.isInGame,
    isSignedIn: account.hasAccount,
    bringMainWindowForward: () => void mainWindow.bringForward(),
    heldGameWindow: () => neighbours.gameMonitor?.heldGameWindow(),
    nameGame: clipGames.nameGame,
  })

  const packageVersions = watchPackageEvents(platform.packages)
  const autoClips = createAutoClips({
    settings,
    gameEvents: () => gameEvents,
    versions: packageVersions,
    statusAddress: `${packageServerUrl}/platform/gamestatus_prod.json`,
    clipsFolder: () => folders.clips,
    maxClipSec: () => (recorder?.isBufferArmed() ? recorder.armedClipLengthSeconds() : 0),
    isPaused: () => host.captureLock.reason !== undefined,
    capture: actions.takeAutomaticClip,
    onFreePlay: banners.showAutoClipOff,
    playersWorkOn: library.automaticClips.playersWorkOn,
    removeClip: library.automaticClips.removeClip,
    reportSession: record,
  })
  Object.assign(neighbours, {
    autoClips,
    clipFailures,
    nowPlaying,
    discord,
    sidecar,
    padMonitor,
    hotkeys,
    captureBanners: banners,
    snipOverlay,
    captureActions: actions,
  })

  /** Starts the services in the order in which they lean on each other; one that fails stays absent. */
  async function start() {
    gameEvents = await startService('[gep] failed to start GEP service', () =>
      startGepService({
        ...autoClips,
        packages: platform.packages,
        versions: packageVersions,
        userData,
        appVersion: app.version,
        isPackaged: app.packaged,
        isStagingChannel: () => flags.staging,
      }),
    )
    neighbours.gameEvents = {
      stop() {
        autoClips.stop()
        gameEvents?.stop()
      },
    }
    recorder = await startService('[recorder] failed to start recorder service', () =>
      startRecorderService({
        packages: platform.packages,
        settings,
        stagingFolder: folders.staging,
        findGameWindow: async (game) => (sidecar.isAvailable() ? sidecar.gameWindow(game) : undefined),
        ...(process.env['KESTOVA_MIC_SPIKE'] === '1' && {
          probeMicrophoneTracks: createMicrophoneProbe({ ffmpegPath, stagingFolder: folders.staging, userData }),
        }),
      }),
    )
    recorder?.onArmedChange(() => bridge.send(gameState.onArmedGameChanged, undefined))
    neighbours.recorder = recorder
    overlay = await startService('[overlay] failed to start overlay service', () =>
      startOverlayService({
        packages: platform.packages,
        bannerPage: join(project, 'dist', 'client', 'pages', 'banner.html'),
        tempFolder: temp,
        ffmpegPath,
        developerTools: flags.developerTools,
        onGameEnter: () => banners.showHotkeyHint(),
        ...gameWatch.overlay,
      }),
    )
    neighbours.overlay = overlay

    sidecar.start()
    padMonitor.start()
    void hotkeys.start()
    neighbours.gameMonitor = startGameMonitor({
      sidecar,
      isBusy: () => actions.isBusy() || banners.isOpening(),
      overlaySeesGame: () => overlay?.isGameDetected() ?? false,
      closeBanners: banners.close,
      ...gameWatch.monitor,
    })
  }

  return {
    platform,
    logRing: clipFailures.logRing,
    start,
    stop: platform.close,
    handlers: { hotkeys: createHotkeyHandlers({ hotkeys, bridge }), overlayAPI: snipOverlay.handlers },
  }
}
