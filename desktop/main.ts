// First, so that the browser starts while the rest loads.
import { build, configuration, flags, project, runtime, startCommand } from './program/desktop.ts'
import { join } from 'node:path'
import { settings as settingsFamily } from '../shared/bridge/settings.ts'
import { telemetry } from '../shared/bridge/shell.ts'
import { signIn } from '../shared/bridge/sign-in.ts'
import { windowControls } from '../shared/bridge/window-controls.ts'
import { LINK_SCHEME } from '../shared/link-scheme.ts'
import { createFirstClipCheck } from './capture/diagnostics/first-clip.ts'
import { createListeningModels } from './media/listening/listening-models.ts'
import { type CameraPart, createCameraPart } from './program/camera.ts'
import { createCaptionsPart } from './program/captions.ts'
import { type CapturePart, createCapturePart } from './program/capture.ts'
import type { Host } from './program/host.ts'
import { createLibraryPart } from './program/library.ts'
import { endStart, reportEnd } from './program/log.ts'
import { stopServices } from './program/shutdown.ts'
import { createStreamsPart, type StreamsPart } from './program/streams.ts'
import { createStylesPart, type StylesPart } from './program/styles.ts'
import { createUpdatesPart, type UpdatesPart } from './program/updates.ts'
import { createVoicePart } from './program/voice.ts'
import { exitProcess } from './processes/node-command.ts'
import { createAccountPresence } from './shell/sign-in/account-presence.ts'
import { answerPages } from './shell/answer-pages.ts'
import { createBackgroundRun } from './shell/window/background-run.ts'
import { createCaptureActionRelay } from './shell/telemetry/capture-action-relay.ts'
import { CLIENT_CONFIGURATION_PATH, tokenEndpointsOf } from './shell/start/configuration.ts'
import { createElevation } from './shell/start/elevation.ts'
import { noteFirstLaunch } from './shell/telemetry/first-launch.ts'
import { createLinkDelivery, findLink } from './shell/sign-in/links.ts'
import { createFarewell } from './shell/window/farewell.ts'
import { createMainWindow, MAIN_WINDOW } from './shell/window/main-window.ts'
import { settingsHandlers } from './shell/settings/settings-handlers.ts'
import { createSettingsStore } from './shell/settings/settings-store.ts'
import { shellHandlers } from './shell/shell-handlers.ts'
import { createTokenExchange, signInHandlers } from './shell/sign-in/sign-in.ts'
import { startService } from './shell/start/start-service.ts'
import { createStartAtLogin } from './shell/start/start-at-login.ts'
import { createTokenStore } from './shell/sign-in/token-store.ts'
import { systemTextsIn } from './texts/system-texts.ts'

const { app, bridge, dialogs, instance, notices, pages, secrets, system, windows } = runtime

let quitting = false
const isQuitting = () => quitting

/** Ends everything that holds a file or a program, so that this process can be replaced. */
async function stopEverything() {
  quitting = true
  await stopServices({
    ...libraryPart.stops,
    ...captionsPart.stops,
    ...cameraPart.stops,
    ...capturePart.stops,
    ...voicePart.stops,
    ...updatesPart.stops,
    ...streamsPart.stops,
    tray: backgroundRun.stopTray,
  })
}

const exit = () => void runtime.close().finally(exitProcess)

async function quit() {
  if (quitting) return
  await stopEverything()
  await updatesPart.installAtQuit()
  exit()
}

const settings = createSettingsStore({
  folder: app.folders.userData,
  capturingCamera: () => cameraPart.capturingCamera(),
})
/** The page tells its language with that of the captions. Until it has, the system's counts. */
const texts = () => systemTextsIn(settings.read().captionsLanguage ?? app.locale)
dialogs.speak(texts)
const tokens = createTokenStore({
  folder: app.folders.userData,
  secrets,
  askForTokens: () => bridge.send(signIn.onTokensRefused, undefined),
})
const account = createAccountPresence(() => tokens.accessToken() !== undefined)
const mainWindow = createMainWindow({
  windows,
  isQuitting,
  listeners: {
    // `scripts/start.mjs` waits for the first screen.
    pageLoaded: () => process.send?.('page-loaded'),
    pageLeft() {
      links.pageLeft()
      captureActions.detach()
    },
    maximizeChanged: (maximized) => bridge.send(windowControls.onMaximizeChange, maximized),
    foregroundChanged: (inForeground) => bridge.send(windowControls.onForegroundChange, inForeground),
    focused: () => capturePart.offerReport(),
    closed: () => flags.qaMode && void quit(),
  },
})
const links = createLinkDelivery({
  sendSignIn: (link) => bridge.send(signIn.onOidcCallback, link),
  sendRoute: (path) => bridge.send(signIn.onAppNavigate, path),
})
const captureActions = createCaptureActionRelay({
  hasPage: () => mainWindow.isPageReady,
  send: (action) => bridge.send(telemetry.onCaptureAction, action),
})
const farewell = createFarewell({ mainWindow, ask: () => bridge.send(windowControls.onEnd, undefined) })
/** Signals, and the program that started this one, leave no time to ask. */
const quitAtPlayersWish = () =>
  farewell.before(() => {
    void mainWindow.current?.close()
    void quit()
  })
const backgroundRun = createBackgroundRun({
  store: settings,
  dialogs,
  notices,
  mainWindow,
  createTray: () =>
    runtime.createTray({
      iconPath: join(app.folders.application, 'icons', 'icon.png'),
      tooltip: 'Kestova',
      onOpen: () => void mainWindow.bringForward(),
    }),
  texts,
  qaMode: flags.qaMode,
  isQuitting,
  onChanged: (isEnabled) => bridge.send(settingsFamily.onBackgroundRun, isEnabled),
  quit: quitAtPlayersWish,
})
const elevation = createElevation({
  packaged: app.packaged,
  startCommand,
  beforeExit: stopEverything,
  releaseInstance: () => instance.release(),
})
const host: Host = {
  runtime,
  configuration,
  flags,
  project,
  settings,
  texts,
  tokens,
  account,
  mainWindow,
  captureActions,
  listeningModels: createListeningModels({
    folder: join(app.folders.userData, 'social-models'),
    baseUrl: configuration.listeningModelUrl,
    phraseModel: join(project, 'desktop', 'voice', 'phrase-model', 'kestova_clip_that.v1.onnx'),
  }),
  isQuitting,
}
const libraryPart = createLibraryPart(host, () => capturePart.captureHotkeyName())
const captionsPart = createCaptionsPart(host, libraryPart, {
  isPlaying: () => capturePart.following.gameWatch.isPlaying(),
  onLanguage: backgroundRun.renameMenu,
})
const checkFirstClip = createFirstClipCheck(libraryPart.ffmpegPath)
const cameraPart: CameraPart = createCameraPart(host, libraryPart, () => capturePart.recorder())
const capturePart: CapturePart = createCapturePart(host, libraryPart, cameraPart, {
  onClipRecorded: () => updatesPart.achievements.recordClip(),
  async onClipSaved(clip) {
    void checkFirstClip(clip.finalPath)
    await cameraPart.burnAfterCapture(clip) // first, because it replaces the file, and captions belong to the file that they were heard in
    await captionsPart.transcribeCapture(clip)
  },
  onGameExit: () => updatesPart.reevaluate(),
  onMoment: (owGameId, moment) => streamsPart.noteMoment(owGameId, moment),
  onGameChanged: () => streamsPart.noteGame(),
  pausesAutoClips: () => streamsPart.pausesAutoClips(),
})
const streamsPart: StreamsPart = createStreamsPart(host, libraryPart, capturePart.following, () =>
  updatesPart.achievements.recordVodExported(),
)
const stylesPart: StylesPart = createStylesPart(host, libraryPart, captionsPart, cameraPart, {
  onStyleSaved: () => updatesPart.achievements.recordStyleSaved(),
  onStyledRender: (accountId) => updatesPart.achievements.recordStyledRender(accountId),
})
const updatesPart: UpdatesPart = createUpdatesPart(
  host,
  libraryPart,
  capturePart,
  { ...streamsPart, ...stylesPart },
  {
    stopEverything,
    exit,
    askPlayer: farewell.before,
  },
)
const voicePart = createVoicePart(host, capturePart)
const { following } = capturePart
const startAtLogin = createStartAtLogin({ app, loginItem: system.loginItem, store: settings })

answerPages(bridge, {
  ...stylesPart.handlers,
  ...shellHandlers({
    mainWindow,
    farewell,
    elevation,
    elevationBlock: following.gameWatch.elevationBlock,
    captureActions,
  }),
  ...libraryPart.handlers,
  ...cameraPart.handlers,
  ...captionsPart.handlers,
  ...capturePart.handlers,
  ...updatesPart.handlers,
  ...streamsPart.handlers,
  signIn: signInHandlers({
    system,
    links,
    tokens,
    account,
    exchange: createTokenExchange(tokenEndpointsOf(configuration)),
    nowPlaying: following.nowPlaying,
    achievements: updatesPart.achievements,
    library: libraryPart.library,
    ads: updatesPart.ads,
  }),
  settings: settingsHandlers({
    store: settings,
    services: {
      recorder: capturePart.recorder,
      autoClips: capturePart.autoClips,
      discord: following.discord,
      nowPlaying: following.nowPlaying,
      voiceClip: voicePart.voiceClip,
      camera: cameraPart.settings,
      ads: updatesPart.ads,
      clippingSwitched: following.gameWatch.clippingSwitched,
      reevaluateUpdates: updatesPart.reevaluate,
      undoWindowPlacement: following.undoWindowPlacement,
    },
    backgroundRun,
    applyLoginItem: startAtLogin.apply,
  }),
})
pages.serve(CLIENT_CONFIGURATION_PATH, () => Response.json(configuration))

const ownLink = findLink(app.startArguments)
if (ownLink) links.deliver(ownLink)
windows.decideClose(MAIN_WINDOW, backgroundRun.decideClose)
// When the terminal closes, each print fails. That must neither end the program nor be logged, which would print again.
for (const output of [process.stdout, process.stderr]) output.on('error', () => {})
// A failure that nobody waited for must not end a running recording.
process.on('unhandledRejection', (error) => console.warn('[host] unexpected failure', error))
process.on('SIGINT', () => void quit())
process.on('SIGTERM', () => void quit())
process.on('SIGHUP', () => void quit()) // the terminal was closed
process.on('disconnect', () => void quit()) // the program that started this one has gone, or wants an end
if (process.connected === false) void quit() // it did so before this line

console.log(`[runtime] Overwolf runtime: ${build.isOverwolfRuntime}`)
if (noteFirstLaunch(app.folders.userData))
  captureActions.record({ action: 'first_launch', appVersion: app.version, locale: app.locale })
void startService('[startup] links do not lead to Kestova', () => system.registerLinkScheme(LINK_SCHEME))
backgroundRun.startTray()
await startAtLogin.applyFirstTime()

mainWindow.open({ show: !system.loginItem.openedHidden || !backgroundRun.hasTray() })
runtime.canOpenWindows().catch(async (error: unknown) => {
  if (quitting) return
  process.exitCode = 1
  await reportEnd('Kestova cannot show its window', error)
  void quit()
})
instance.onSecondStart((startArguments) => {
  const link = findLink(startArguments)
  if (link) links.deliver(link)
  void mainWindow.bringForward()
})

void libraryPart.start().then(cameraPart.finishLastRun) // not awaited: the clip key must work before a large folder has been read
cameraPart.start()
await capturePart.start()
voicePart.start()
await updatesPart.start()
await streamsPart.start()
capturePart.platform.load() // last, as all listeners for the packages must be there
// What has started goes on, whatever breaks in one place: a game may be running, and its last half minute with it.
process.off('uncaughtException', endStart)
process.on('uncaughtException', (error) => console.error('[host] unexpected failure', error))
