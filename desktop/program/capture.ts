import { join } from 'node:path'
import { gameState } from '../../shared/bridge/game-state.ts'
import { diagnostics } from '../../shared/bridge/shell.ts'
import { createCaptureActions } from '../capture/actions/capture-actions.ts'
import { createCaptureLock } from '../capture/actions/capture-lock.ts'
import type { ClipTime } from '../camera/clock-error.ts'
import { createAutoClips } from '../capture/auto-clips/auto-clips.ts'
import { createCaptureHandlers } from '../capture/capture-handlers.ts'
import { createClipDiagnostics } from '../capture/diagnostics/clip-diagnostics.ts'
import { startGepService, type GepListeners, type GepService } from '../capture/events/game-event-service.ts'
import { watchPackageEvents } from '../capture/events/package-versions.ts'
import { createCaptureBanners } from '../capture/overlay/capture-banners.ts'
import { type OverlayService, startOverlayService } from '../capture/overlay/overlay-service.ts'
import { createSnipOverlay } from '../capture/overlay/snip-overlay.ts'
import { createMicrophoneProbe } from '../capture/recorder/microphone-probe.ts'
import { type RecorderService, startRecorderService } from '../capture/recorder/recorder-service.ts'
import { createCaptureSidecar } from '../capture/sidecar/capture-sidecar.ts'
import { type CapturedClip, type CaptureWitnesses, processCapturedClip } from '../library/captures/capture-intake.ts'
import { createFeedPosts } from '../library/cloud/feed-posts.ts'
import { micTracks } from '../media/sound/mic-remix.ts'
import { probeStreams } from '../media/tool/probe-streams.ts'
import { createLocalPlatform } from '../platform/local-platform.ts'
import { locateSidecar, type SidecarName } from '../platform/sidecar-process.ts'
import { startService } from '../shell/start/start-service.ts'
import { createFollowingPart, type FollowingOptions } from './following.ts'
import type { CameraPart } from './camera.ts'
import type { Host } from './host.ts'
import { createHotkeysPart } from './hotkeys.ts'
import type { LibraryPart } from './library.ts'
import { createRecordingLog } from './recording-log.ts'

export type CapturePart = ReturnType<typeof createCapturePart>

interface CaptureListeners extends Pick<GepListeners, 'onMoment'>, Pick<FollowingOptions, 'onGameChanged'> {
  onClipRecorded(): void
  /** A new clip is listed, with all that is known of it. */
  onClipSaved(clip: CapturedClip): void
  /** The overlay saw a game's end. */
  onGameExit(): void
  /** Whether a stream's recording holds the same moments, so that no automatic clips are needed. */
  pausesAutoClips(): boolean
}

/** Everything between a game in the foreground and a new file in the library. */
export function createCapturePart(
  host: Host,
  libraryPart: LibraryPart,
  camera: CameraPart,
  listeners: CaptureListeners,
) {
  const { runtime, configuration, flags, project, settings, texts, account, mainWindow } = host
  const { library, folders, ffmpegPath, findMediaTools, service } = libraryPart
  const { app, bridge, notices, windows } = runtime
  const { userData, temp, application } = app.folders
  const record = host.captureActions.record
  const lock = createCaptureLock()

  const logRecording = createRecordingLog(runtime)
  const platform = createLocalPlatform({
    version: app.version,
    userData,
    findMediaTools,
    desktop: runtime.desktopWindows,
    windows,
    onRecording: (means) => void logRecording(means),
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

  const locate = (name: SidecarName) => () =>
    locateSidecar(name, { packaged: app.packaged, resources: project, application, userData })
  const sidecar = createCaptureSidecar({ locate: locate('kestova-desktop-capture') })
  const hotkeys = createHotkeysPart(host, {
    locateReader: locate('kestova-input'),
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

  const following = createFollowingPart(host, libraryPart, {
    recorder: () => recorder,
    overlay: () => overlay,
    sidecar,
    banners,
    isBusy: () => actions.isBusy() || banners.isOpening(),
    onEntered: () => hotkeys.setInGame(true),
    onLeft() {
      hotkeys.setInGame(false)
      offerReport()
    },
    onGameExit: listeners.onGameExit,
    onGameChanged: listeners.onGameChanged,
  })
  const { gameWatch, clipGames } = following
  /** Asks the player to send the reports on clips that failed, unless a game runs. */
  const offerReport = () => clipFailures.maybePrompt(gameWatch.isInGame())

  /** Finds which of the file's sound tracks holds the microphone alone. */
  async function probeMicTrack(path: string) {
    const ffmpeg = ffmpegPath()
    return ffmpeg ? micTracks(await probeStreams(ffmpeg, path))?.micIndex : undefined
  }
  const actions = createCaptureActions({
    recorder: () => recorder,
    overlay: () => overlay,
    sidecar,
    banners,
    snipOverlay,
    settings,
    jobs: library.processing,
    startIntake(jobId, onKept) {
      const isShown = gameEvents?.playedGame()
      const session = gameEvents?.currentSession(isShown)
      const match = gameEvents?.currentMatch(isShown)
      const experience = gameEvents?.currentUgc(isShown)
      const game = clipGames.resolveClipGame()
      const addToSession = following.playSessions.clipTaken()
      const witnesses = {
        finalize: library.finalizeCapturedClip,
        onPromoted(path: string) {
          library.processing.setFile(jobId, path)
          addToSession(path)
          onKept?.()
        },
        onRecorded: listeners.onClipRecorded,
        resolveGame: () => game,
        resolveUgc: library.nameExperience,
        probeMicTrack,
        ...(camera.isWanted() && {
          attachTracks: (clip: ClipTime) => library.addTracks(clip.clipPath, () => camera.findTracks(clip)),
        }),
        nameGame: library.nameGame,
        describeClip: library.describeClip,
        onClipWritten: library.onClipWritten,
        currentSession: () => session,
        currentMatch: () => match,
        currentUgc: () => experience,
        collectMoments: (startMs, endMs) => gameEvents?.collectClipMoments(startMs, endMs, isShown) ?? [],
        traceClipWindow: (trace) => gameEvents?.traceClipWindow(trace),
      } satisfies CaptureWitnesses
      return async (request) => {
        const clip = await processCapturedClip(witnesses, request)
        if (clip.ok) listeners.onClipSaved(clip)
        return clip
      }
    },
    saveScreenshot: library.recordCapture,
    clipsFolder: folders.clips,
    screenshotsFolder: library.screenshotsFolder,
    notify: (body) => notices.show({ title: 'Kestova', body, onClick: () => void mainWindow.bringForward() }),
    texts,
    record,
    captureClipFailure: clipFailures.captureClipFailure,
    facecamFailure: camera.failure,
    lockReason: () => lock.reason,
    isInGame: gameWatch.isInGame,
    isSignedIn: account.hasAccount,
    bringMainWindowForward: () => void mainWindow.bringForward(),
    heldGameWindow: following.heldGameWindow,
    nameGame: clipGames.nameGame,
  })

  const packageVersions = watchPackageEvents(platform.packages)
  const autoClips = createAutoClips({
    settings,
    gameEvents: () => gameEvents,
    versions: packageVersions,
    statusAddress: `${configuration.packageServerUrl}/platform/gamestatus_prod.json`,
    clipsFolder: () => folders.clips,
    maxClipSec: () => (recorder?.isBufferArmed() ? recorder.armedClipLengthSeconds() : 0),
    isPaused: () => lock.reason !== undefined || listeners.pausesAutoClips(),
    capture: actions.takeAutomaticClip,
    onFreePlay: banners.showAutoClipOff,
    playersWorkOn: library.automaticClips.playersWorkOn,
    removeClip: library.automaticClips.removeClip,
    reportSession: record,
  })

  const tellArmedGame = () => bridge.send(gameState.onArmedGameChanged, undefined)

  /** Starts the services in the order in which they lean on each other; one that fails stays absent. */
  async function start() {
    gameEvents = await startService('[gep] failed to start GEP service', () =>
      startGepService({
        ...autoClips,
        onMoment(owGameId, moment) {
          autoClips.onMoment(owGameId, moment)
          listeners.onMoment?.(owGameId, moment)
        },
        packages: platform.packages,
        versions: packageVersions,
        findPlayedGame: () => overlay?.activeGameFilter(),
        userData,
        appVersion: app.version,
        isPackaged: flags.releaseFeedUrl !== undefined, // recorded matches play in every build but a released one
        isStagingChannel: () => flags.staging,
      }),
    )
    recorder = await startService('[recorder] failed to start recorder service', () =>
      startRecorderService({
        packages: platform.packages,
        settings,
        stagingFolder: folders.staging,
        beforeStop: autoClips.cutPending,
        findGameWindow: async (game) => (sidecar.isAvailable() ? sidecar.gameWindow(game) : undefined),
        ...(process.env['KESTOVA_MIC_SPIKE'] === '1' && {
          probeMicrophoneTracks: createMicrophoneProbe({
            ffmpegPath: ffmpegPath(),
            stagingFolder: folders.staging,
            userData,
          }),
        }),
      }),
    )
    recorder?.onArmedChange(camera.noteRecorderArmed)
    recorder?.onArmedChange(tellArmedGame)
    recorder?.onAdjusted(tellArmedGame)
    overlay = await startService('[overlay] failed to start overlay service', () =>
      startOverlayService({
        packages: platform.packages,
        bannerPage: join(project, 'dist', 'client', 'pages', 'banner.html'),
        tempFolder: temp,
        ffmpegPath,
        developerTools: flags.developerTools,
        onGameEnter: () => banners.showHotkeyHint(),
        beforeGameChange: autoClips.cutPending, // its clips are named after the game that is played
        ...gameWatch.overlay,
      }),
    )

    sidecar.start()
    hotkeys.start()
    following.start()
  }

  return {
    platform,
    logRing: clipFailures.logRing,
    following,
    recorder: () => recorder,
    autoClips,
    captureHotkeyName: () => hotkeys.labelsOf('capture').hotkey,
    isBusy: actions.isBusy,
    takeSpokenClip: () => actions.run('clip', { input: 'voice' }),
    offerReport,
    start,
    stops: {
      ...hotkeys.stops,
      ...following.stops,
      gameEvents() {
        autoClips.stop()
        gameEvents?.stop()
      },
      overlay: () => overlay?.stop(),
      captureBanners: banners.close,
      snipOverlay: snipOverlay.close,
      sidecar: sidecar.stopAndWait,
      recorder: () => recorder?.shutdown(),
      platform: platform.close,
    },
    handlers: {
      ...hotkeys.handlers,
      ...createCaptureHandlers({
        recorder: () => recorder,
        actions,
        gameWatch,
        sessionReview: following.sessionReview,
        clipFailures,
        lock,
      }),
      overlayAPI: snipOverlay.handlers,
    },
  }
}
