import { join } from 'node:path'
import { telemetry } from '../../shared/bridge/shell.ts'
import { signIn } from '../../shared/bridge/sign-in.ts'
import { LINK_SCHEME } from '../../shared/link-scheme.ts'
import { createFirstClipCheck } from '../capture/diagnostics/first-clip.ts'
import { createListeningModels } from '../media/listening/listening-models.ts'
import { exitProcess } from '../processes/node-command.ts'
import { answerPages } from '../shell/answer-pages.ts'
import { settingsHandlers } from '../shell/settings/settings-handlers.ts'
import { createSettingsStore } from '../shell/settings/settings-store.ts'
import { createAccountPresence } from '../shell/sign-in/account-presence.ts'
import { findLink } from '../shell/sign-in/links.ts'
import { createTokenExchange, signInHandlers } from '../shell/sign-in/sign-in.ts'
import { createTokenStore } from '../shell/sign-in/token-store.ts'
import { CLIENT_CONFIGURATION_PATH, tokenEndpointsOf } from '../shell/start/configuration.ts'
import { startService } from '../shell/start/start-service.ts'
import { createCaptureActionRelay } from '../shell/telemetry/capture-action-relay.ts'
import { noteFirstLaunch } from '../shell/telemetry/first-launch.ts'
import { createMainWindow } from '../shell/window/main-window.ts'
import { systemTextsIn } from '../texts/system-texts.ts'
import { createAchievements } from './achievements.ts'
import { createCameraPart } from './camera.ts'
import { createCaptionsPart } from './captions.ts'
import { createCapturePart } from './capture.ts'
import { build, configuration, flags, project, runtime, startCommand } from './desktop.ts'
import type { Host } from './host.ts'
import { createLibraryPart } from './library.ts'
import { endStart, reportEnd } from './log.ts'
import { createObsPart } from './obs.ts'
import { createShellPart } from './shell.ts'
import { stopServices } from './shutdown.ts'
import { createStreamsPart } from './streams.ts'
import { createStylesPart } from './styles.ts'
import { createUpdatesPart } from './updates.ts'
import { createVoicePart } from './voice.ts'

const { app, bridge, dialogs, instance, pages, secrets, system, windows } = runtime
let quitting = false
const isQuitting = () => quitting

// What all parts of the program are given.
const settings = createSettingsStore({ folder: app.folders.userData })
/** The page tells its language with that of the captions. Until it has, the system's counts. */
const texts = () => systemTextsIn(settings.read().captionsLanguage ?? app.locale)
dialogs.speak(texts)
const tokens = createTokenStore({
  folder: app.folders.userData,
  secrets,
  askForTokens: () => bridge.send(signIn.onTokensRefused, undefined),
})
const mainWindow = createMainWindow({ windows, isQuitting })
const captureActions = createCaptureActionRelay({
  hasPage: () => mainWindow.isPageReady,
  send: (action) => bridge.send(telemetry.onCaptureAction, action),
})
mainWindow.onPageLeft(captureActions.detach)
mainWindow.onPageReturned(captureActions.attach)
const host: Host = {
  runtime,
  configuration,
  flags,
  project,
  settings,
  texts,
  tokens,
  account: createAccountPresence(() => tokens.accessToken() !== undefined),
  mainWindow,
  captureActions,
  listeningModels: createListeningModels({
    folder: join(app.folders.userData, 'social-models'),
    baseUrl: configuration.listeningModelUrl,
    phraseModel: join(project, 'desktop', 'voice', 'phrase-model', 'kestova_clip_that.v1.onnx'),
  }),
  isQuitting,
}

// The parts. Each uses those before it and listens to what they tell; none knows of those after it.
const libraryPart = createLibraryPart(host)
const obsPart = createObsPart(host)
const cameraPart = createCameraPart(host, libraryPart)
const capturePart = createCapturePart(host, libraryPart, cameraPart, obsPart)
const { following } = capturePart
const voicePart = createVoicePart(host, capturePart)
const captionsPart = createCaptionsPart(host, libraryPart, following.gameWatch.isPlaying)
const streamsPart = createStreamsPart(host, libraryPart, obsPart, capturePart)
const stylesPart = createStylesPart(host, libraryPart, captionsPart, cameraPart)
const achievements = createAchievements(host, libraryPart, capturePart, streamsPart, stylesPart)
const shellPart = createShellPart(host, captionsPart, capturePart, {
  startCommand,
  quit,
  onStay: () => process.send?.('staying'),
  stopEverything,
})
const updatesPart = createUpdatesPart(host, capturePart, captionsPart, obsPart, {
  stopEverything,
  exit,
  mayEnd: shellPart.mayEnd,
  isWorking: () => shellPart.runningWork.list().length > 0,
})

const checkFirstClip = createFirstClipCheck(libraryPart.ffmpegPath)
capturePart.onClipSaved(async (clip) => {
  void checkFirstClip(clip.finalPath)
  // The camera comes first: it replaces the file, and captions belong to the file that they were heard in.
  await cameraPart.burnAfterCapture(clip)
  await captionsPart.transcribeCapture(clip)
})

answerPages(bridge, shellPart.runningWork, {
  ...libraryPart.handlers,
  ...obsPart.handlers,
  ...cameraPart.handlers,
  ...capturePart.handlers,
  ...captionsPart.handlers,
  ...streamsPart.handlers,
  ...stylesPart.handlers,
  ...shellPart.handlers,
  ...updatesPart.handlers,
  signIn: signInHandlers({
    system,
    links: shellPart.links,
    tokens,
    account: host.account,
    exchange: createTokenExchange(tokenEndpointsOf(configuration)),
    nowPlaying: following.nowPlaying,
    achievements,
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
    backgroundRun: shellPart.backgroundRun,
    applyLoginItem: shellPart.startAtLogin.apply,
  }),
})
pages.serve(CLIENT_CONFIGURATION_PATH, () => Response.json(configuration))

// The end, which may come from now on.
async function quit() {
  if (quitting) return
  await stopEverything()
  await updatesPart.installAtQuit()
  exit()
}

/** Ends everything that holds a file or a program, so that this process can be replaced. `shutdown.ts` has the order. */
async function stopEverything() {
  quitting = true
  await stopServices({
    ...libraryPart.stops,
    ...cameraPart.stops,
    ...capturePart.stops,
    ...voicePart.stops,
    ...captionsPart.stops,
    ...streamsPart.stops,
    ...obsPart.stops,
    ...shellPart.stops,
    ...updatesPart.stops,
  })
}

function exit() {
  void runtime.close().finally(exitProcess)
}

// When the terminal closes, each print fails. That must neither end the program nor be logged, which would print again.
for (const output of [process.stdout, process.stderr]) output.on('error', () => {})
// A failure that nobody waited for must not end a running recording.
process.on('unhandledRejection', (error) => console.warn('[host] unexpected failure', error))
process.on('SIGINT', () => void quit())
process.on('SIGTERM', () => void quit())
process.on('SIGHUP', () => void quit()) // the terminal was closed
process.on('disconnect', () => void quit()) // the program that started this one has gone, or wants an end
if (process.connected === false) void quit() // it did so before this line
process.on('message', (wish) => {
  if (wish !== 'give-way') return // to a newer version; see `scripts/start.mjs`
  process.send?.('heard')
  void shellPart.askToQuit()
})
if (flags.qaMode) mainWindow.onClosed(() => void quit())

// The start: the window first, then what works behind it.
process.send?.('running') // `scripts/start.mjs` lets other starts wait until then
console.log(`[runtime] Overwolf runtime: ${build.isOverwolfRuntime}`)
if (noteFirstLaunch(app.folders.userData))
  captureActions.record({ action: 'first_launch', appVersion: app.version, locale: app.locale })
void startService('[startup] links do not lead to Kestova', () => system.registerLinkScheme(LINK_SCHEME))
followLink(app.startArguments)
shellPart.backgroundRun.startTray()
void shellPart.startAtLogin.applyFirstTime() // not awaited: a virus scanner may hold up the settings for seconds

mainWindow.onPageLoaded(() => process.send?.('page-loaded')) // it waits for the first screen, too
mainWindow.open({ show: !system.loginItem.openedHidden || !shellPart.backgroundRun.hasTray() })
runtime.canOpenWindows().catch(async (error: unknown) => {
  if (quitting) return
  process.exitCode = 1
  await reportEnd('Kestova cannot show its window', error)
  void quit()
})
instance.onSecondStart((startArguments) => {
  followLink(startArguments)
  void mainWindow.bringForward()
})

function followLink(startArguments: readonly string[]) {
  const link = findLink(startArguments)
  if (link) shellPart.links.deliver(link)
}

void libraryPart.start().then(cameraPart.finishLastRun) // not awaited: the clip key must work before a large folder has been read
cameraPart.start()
await capturePart.start()
voicePart.start()
await updatesPart.start()
achievements.sessionAvailable()
await streamsPart.start()
await obsPart.start() // once its streams have somebody to note them
capturePart.platform.load() // last, as all listeners for the packages must be there
// What has started goes on, whatever breaks in one place: a game may be running, and its last half minute with it.
process.off('uncaughtException', endStart)
process.on('uncaughtException', (error) => console.error('[host] unexpected failure', error))
