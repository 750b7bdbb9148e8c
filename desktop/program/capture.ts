/*
 * Wires recorder, overlay, game events, hotkeys, banners and screenshots together in two stages:
 * createCapturePart builds the objects at once, and `start` later brings up the three services
 * that take time. Because of that gap the objects get functions that read `recorder`, `overlay`
 * and `gameEvents` at the time of use. A hotkey, a spoken command or `autoClips` leads to
 * `actions`, which passes recordings to `intake` and so into the library. Moments in a game reach
 * `autoClips` first and then the listeners of onMoment.
 */
import { join } from 'node:path'
import { gameState } from '../../shared/bridge/game-state.ts'
import { diagnostics } from '../../shared/bridge/shell.ts'
import { createNews } from '../../shared/news.ts'
import { createCaptureActions } from '../capture/actions/capture-actions.ts'
import { createCaptureLock } from '../capture/actions/capture-lock.ts'
import { createAutoClips } from '../capture/auto-clips/auto-clips.ts'
import { createCaptureHandlers } from '../capture/capture-handlers.ts'
import { createClipDiagnostics } from '../capture/diagnostics/clip-diagnostics.ts'
import { startGepService, type GepService } from '../capture/events/game-event-service.ts'
import type { GameMoment } from '../capture/events/match/match-outcome-tracker.ts'
import { watchPackageEvents } from '../capture/events/package-versions.ts'
import { createCaptureBanners } from '../capture/overlay/capture-banners.ts'
import { type OverlayService, startOverlayService } from '../capture/overlay/overlay-service.ts'
import { createSnipOverlay } from '../capture/overlay/snip-overlay.ts'
import { type RecorderService, startRecorderService } from '../capture/recorder/recorder-service.ts'
import { createCaptureSidecar } from '../capture/sidecar/capture-sidecar.ts'
import { createFeedPosts } from '../library/cloud/feed-posts.ts'
import type { RecorderPackage } from '../platform/game-platform.ts'
import { createLocalPlatform } from '../platform/local-platform.ts'
import { locateSidecar, type SidecarName } from '../platform/sidecar-process.ts'
import { buildFolder } from '../processes/build-folder.ts'
import { startService } from '../shell/start/start-service.ts'
import type { CameraPart } from './camera.ts'
import { createClipIntake } from './clip-intake.ts'
import { createFollowingPart } from './following.ts'
import type { Host } from './host.ts'
import { createHotkeysPart } from './hotkeys.ts'
import type { LibraryPart } from './library.ts'
import type { ObsPart } from './obs.ts'
import { createRecordingLog } from './recording-log.ts'

export type CapturePart = ReturnType<typeof createCapturePart>

/** Everything between a game in the foreground and a new file in the library. */
export function createCapturePart(
  host: Host,
  libraryPart: LibraryPart,
  camera: CameraPart,
  { pausesAutoClips }: ObsPart,
) {
  const { runtime, configuration, flags, project, settings, texts, account, mainWindow } = host
  const { library, folders, ffmpegPath, findMediaTools, service } = libraryPart
  const { app, bridge, notices, windows } = runtime
  const { userData, temp, application } = app.folders
  const record = host.captureActions.record
  // Shared by three users: the actions and autoClips read its reason, and the capture handlers get
  // the lock itself.
  const lock = createCaptureLock()
  // Made here and not with the game events, so that others can listen before that service has
  // started, or even if it never does.
  const moments = createNews<{ owGameId: string; moment: GameMoment }>()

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
    // The comparison with true covers a window that does not exist yet, which counts as not in
    // view.
    isWindowInView: () => mainWindow.current?.isVisible === true && !mainWindow.current.isMinimized,
    prompt: (failures) => bridge.send(diagnostics.onPrompt, failures),
  })

  // Gives back a function, so the file is looked for when a sidecar asks for its place and not
  // while the part is built.
  const locate = (name: SidecarName) => () =>
    locateSidecar(name, { packaged: app.packaged, resources: project, application, userData })
  const sidecar = createCaptureSidecar({ locate: locate('kestova-desktop-capture') })
  const hotkeys = createHotkeysPart(host, locate('kestova-input'))

  // Undefined until they have started, and after that where they could not.
  let recorder: RecorderService | undefined
  let overlay: OverlayService | undefined
  let gameEvents: GepService | undefined
  const banners = createCaptureBanners({
    windows,
    // A function and not the value: the variable is still undefined when the banners are made, and
    // a copy would stay so.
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
  })
  const { gameWatch, clipGames } = following
  /** Asks the player to send the reports on clips that failed, if the window is in view and no game runs. */
  const offerReport = () => clipFailures.maybePrompt(gameWatch.isInGame())
  // Both are set up before following.start, so the hotkeys miss no change between being in a game
  // and out of it.
  following.onInGameChanged(hotkeys.setInGame)
  following.onGameInViewChanged(hotkeys.setGameInView)
  following.onInGameChanged(offerReport)
  // A report can be offered only with the window in view and no game running, and either may come
  // true last. So both changes lead to the same question.
  mainWindow.onForegroundChanged(offerReport)

  const intake = createClipIntake(libraryPart, camera, following, () => gameEvents)
  const actions = createCaptureActions({
    recorder: () => recorder,
    overlay: () => overlay,
    sidecar,
    banners,
    snipOverlay,
    settings,
    jobs: library.processing,
    startIntake: intake.start,
    saveScreenshot: library.recordCapture,
    clipsFolder: folders.clips,
    screenshotsFolder: library.screenshotsFolder,
    notify: (body) => notices.show({ title: 'Kestova', body, onClick: () => void mainWindow.bringForward() }),
    texts,
    record,
    captureClipFailure: clipFailures.captureClipFailure,
    facecamFailure: camera.failure,
    // Reads the lock at each attempt; its value at this point would stay the same for the whole
    // run.
    lockReason: () => lock.reason,
    isInGame: gameWatch.isInGame,
    isSignedIn: account.hasAccount,
    bringMainWindowForward: () => void mainWindow.bringForward(),
  })
  // Hotkeys know nothing of the actions and only tell what was pressed. The result is not waited
  // for, so one long recording does not hold up the next key.
  hotkeys.onPressed(({ action, used }) => void actions.run(action, used))

  // One watcher serves both autoClips and the game events, and it listens to the packages before
  // `start` uses them.
  const packageVersions = watchPackageEvents(platform.packages)
  const autoClips = createAutoClips({
    settings,
    gameEvents: () => gameEvents,
    versions: packageVersions,
    statusAddress: `${configuration.packageServerUrl}/platform/gamestatus_prod.json`,
    clipsFolder: () => folders.clips,
    // 0 stands for no clip at all, both while the recorder is absent and while its buffer is off.
    // With a buffer armed for 60 seconds it is 60.
    maxClipSec: () => (recorder?.isBufferArmed() ? recorder.armedClipLengthSeconds() : 0),
    // Two independent reasons, either of which is enough: the capture lock, or the OBS part asking
    // for a pause.
    isPaused: () => lock.reason !== undefined || pausesAutoClips(),
    capture: actions.takeAutomaticClip,
    onFreePlay: banners.showAutoClipOff,
    playersWorkOn: library.automaticClips.playersWorkOn,
    removeClip: library.automaticClips.removeClip,
    reportSession: record,
  })

  async function probeMicrophoneTracks(recorderPackage: RecorderPackage) {
    // Loaded only on use, because `start` hands this function to the recorder only when
    // KESTOVA_MIC_SPIKE is 1.
    const { runMicrophoneProbe } = await import('../capture/microphone-probe/microphone-probe.ts')
    return runMicrophoneProbe(recorderPackage, { ffmpeg: ffmpegPath(), stagingFolder: folders.staging, userData })
  }

  /** If the program crashes before a clip is described, the next start names the clip after this game. */
  async function noteRecordedGame() {
    // With the buffer off, the last name is left standing, so that the next start can still use
    // it.
    if (!recorder?.isBufferArmed()) return
    // Taken before the wait for the name, so that a slow lookup does not move the beginning to a
    // later time.
    const sinceMs = Date.now()
    const name = await clipGames.armedGameName()
    // The same game keeps its first time: armed at 1000 and again at 5000, the record still says
    // 1000. Two missing names are equal as well, and nothing is written.
    if (name === settings.get('recordedGame')?.name) return
    // A game without a name clears the record, so that a clip is not named after the game before
    // it.
    await settings.write({ recordedGame: name ? { name, sinceMs } : undefined })
  }

  // The message carries no name; it only says that something has changed. Run for arming and for
  // adjusting, because either can go with another game.
  function onRecordingChanged() {
    bridge.send(gameState.onArmedGameChanged, undefined)
    void noteRecordedGame()
  }

  /** Starts the services in the order in which they lean on each other; one that fails stays absent. */
  async function start() {
    // autoClips supplies most of the callbacks and so must exist before this. The variable is set
    // only after the wait, and until then the getters handed out above give undefined.
    gameEvents = await startService('[gep] failed to start GEP service', () =>
      startGepService({
        ...autoClips,
        // Must stand after the spread, since it replaces the onMoment of autoClips. It calls that
        // one itself, so automatic clips hear of the moment before other listeners.
        onMoment(owGameId, moment) {
          autoClips.onMoment(owGameId, moment)
          moments.tell({ owGameId, moment })
        },
        packages: platform.packages,
        versions: packageVersions,
        // The overlay starts last of the three, so this gives undefined at first and from then on
        // if the overlay could not start.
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
        spareFolder: folders.spareStaging,
        beforeStop: autoClips.cutPending,
        // Without a working sidecar there is no window to name, and the recorder gets undefined.
        findGameWindow: async (game) => (sidecar.isAvailable() ? sidecar.gameWindow(game) : undefined),
        ...(process.env['KESTOVA_MIC_SPIKE'] === '1' && { probeMicrophoneTracks }),
      }),
    )
    // Only now is there a recorder to follow. If it failed to start, the camera gets no notice of
    // games, and the two subscriptions below fall away too.
    if (recorder) camera.followRecorder(recorder)
    recorder?.onArmedChange(onRecordingChanged)
    recorder?.onAdjusted(onRecordingChanged)
    // The game can change while the buffer stays armed, which onArmedChange alone need not tell.
    following.onGameChanged(() => void noteRecordedGame())
    overlay = await startService('[overlay] failed to start overlay service', () =>
      startOverlayService({
        packages: platform.packages,
        bannerPage: join(buildFolder, 'client', 'pages', 'banner.html'),
        tempFolder: temp,
        ffmpegPath,
        developerTools: flags.developerTools,
        onGameEnter: () => banners.showHotkeyHint(),
        beforeGameChange: autoClips.cutPending, // its clips are named after the game that is played
        ...gameWatch.overlay,
      }),
    )

    // These come after all three waits, so that a key press or a change of game finds each service
    // either running or absent for the rest of the run.
    sidecar.start()
    hotkeys.start()
    following.start(actions.isBusy)
  }

  return {
    platform,
    logRing: clipFailures.logRing,
    following,
    // A function, because the recorder is still undefined when the part is handed out, before
    // `start` has run.
    recorder: () => recorder,
    autoClips,
    onClipRecorded: intake.onClipRecorded,
    onClipSaved: intake.onClipSaved,
    /** Something has happened in the game that is played. */
    onMoment: moments.listen,
    isBusy: actions.isBusy,
    // Takes the same way as the clip hotkey; only the noted input differs.
    takeSpokenClip: () => actions.run('clip', { input: 'voice' }),
    start,
    stops: {
      ...hotkeys.stops,
      ...following.stops,
      // autoClips stops before the service that feeds it. The question mark covers a service that
      // never started.
      gameEvents() {
        autoClips.stop()
        gameEvents?.stop()
      },
      overlay: () => overlay?.stop(),
      captureBanners: banners.close,
      snipOverlay: snipOverlay.close,
      sidecar: sidecar.stopAndWait,
      // Does nothing if the recorder never started, so stopping works at any stage of the start.
      recorder: () => recorder?.shutdown(),
      platform: platform.close,
    },
    handlers: {
      ...hotkeys.handlers,
      ...createCaptureHandlers({
        recorder: () => recorder,
        clipGames,
        gameWatch,
        sessionReview: following.sessionReview,
        clipFailures,
        lock,
      }),
      overlayAPI: snipOverlay.handlers,
    },
  }
}
