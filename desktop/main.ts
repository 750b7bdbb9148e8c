// First, so that the browser starts while the rest loads.
import { build, configuration, flags, project, runtime } from './program/desktop.ts'
import { join } from 'node:path'
import { gameState } from '../shared/bridge/game-state.ts'
import { capture, telemetry } from '../shared/bridge/shell.ts'
import { signIn } from '../shared/bridge/sign-in.ts'
import { windowControls } from '../shared/bridge/window-controls.ts'
import { createCapturePart } from './program/capture.ts'
import type { Host } from './program/host.ts'
import { createLibraryPart } from './program/library.ts'
import { createUpdatesPart } from './program/updates.ts'
import { absentServices } from './shell/absent-services.ts'
import { createAccountPresence } from './shell/sign-in/account-presence.ts'
import { answerPages } from './shell/answer-pages.ts'
import { createBackgroundRun } from './shell/window/background-run.ts'
import { createCaptureActionRelay } from './shell/telemetry/capture-action-relay.ts'
import { createCaptureLock } from './shell/game/capture-lock.ts'
import { CLIENT_CONFIGURATION_PATH, tokenEndpointOf } from './shell/start/configuration.ts'
import { createElevation } from './shell/start/elevation.ts'
import { noteFirstLaunch } from './shell/telemetry/first-launch.ts'
import { createGameWatch } from './shell/game/game-watch.ts'
import { createLinkDelivery, findLink, LINK_SCHEME } from './shell/sign-in/links.ts'
import { createMainWindow, MAIN_WINDOW } from './shell/window/main-window.ts'
import type { Neighbours } from './shell/neighbours.ts'
import { createHeldSessionReview } from './shell/game/session-review.ts'
import { settingsHandlers } from './shell/settings/settings-channels.ts'
import { createSettingsStore } from './shell/settings/settings-store.ts'
import { shellHandlers } from './shell/shell-channels.ts'
import { releaseHandles, stopAllServices } from './shell/start/shutdown.ts'
import { createTokenExchange, signInHandlers } from './shell/sign-in/sign-in.ts'
import { startService } from './shell/start/start-service.ts'
import { createStartAtLogin, HIDDEN_START } from './shell/start/start-at-login.ts'
import { createTokenStore } from './shell/sign-in/token-store.ts'
import { createWindowPlacement } from './shell/window/window-placement.ts'

const { app, bridge, dialogs, instance, notices, pages, secrets, system, windows } = runtime

let quitting = false
const isQuitting = () => quitting

/** Ends everything that holds a file or a program, so that this process can be replaced. */
async function stopEverything() {
  quitting = true
  stopAllServices(neighbours, backgroundRun)
  await releaseHandles(neighbours)
  await capturePart.stop()
}

const exit = () => void runtime.close().finally(() => process.exit(0))

async function quit() {
  if (quitting) return
  await stopEverything()
  await updatesPart.installAtQuit()
  exit()
}

const neighbours: Neighbours = {}
const settings = createSettingsStore({
  folder: app.folders.userData,
  capturingCamera: () => neighbours.facecam?.capturingCamera() ?? '',
})
const tokens = createTokenStore({ folder: app.folders.userData, secrets })
const account = createAccountPresence(() => tokens.accessToken() !== undefined)
const captureLock = createCaptureLock()
const mainWindow = createMainWindow({
  windows,
  isQuitting,
  listeners: {
    // To whoever started this process and waits for its first screen.
    pageLoaded: () => process.send?.('page-loaded'),
    pageLeft() {
      links.pageLeft()
      captureActions.detach()
    },
    maximizeChanged: (maximized) => bridge.send(windowControls.onMaximizeChange, maximized),
    foregroundChanged: (inForeground) => bridge.send(windowControls.onForegroundChange, inForeground),
    focused: () => neighbours.clipFailures?.maybePrompt(gameWatch.isInGame()),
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
  qaMode: flags.qaMode,
  isQuitting,
  quit: () => void quit(),
})
const sessionReview = createHeldSessionReview({
  announce() {
    bridge.send(gameState.onSessionReviewReady, undefined)
    void mainWindow.bringForward()
  },
})
const placement = createWindowPlacement({
  windows,
  mainWindow: () => mainWindow.current ?? mainWindow.open({ show: false }),
  isEnabled: () => settings.get('moveToSecondScreenInGame'),
  isQuitting,
  neighbours,
})
const gameWatch = createGameWatch({
  neighbours,
  placement,
  news: {
    armedChanged: () => bridge.send(gameState.onArmedGameChanged, undefined),
    gameLaunched: () => bridge.send(gameState.onGameLaunched, undefined),
    elevationBlocked: (block) => bridge.send(capture.onElevationBlocked, block),
  },
  onEntered: () => sessionReview.drop(),
})
const elevation = createElevation({
  packaged: app.packaged,
  beforeExit: stopEverything,
  releaseInstance: () => instance.release(),
})
const host: Host = {
  runtime,
  configuration,
  flags,
  project,
  settings,
  tokens,
  account,
  mainWindow,
  captureActions,
  captureLock,
  gameWatch,
  neighbours,
}
const libraryPart = createLibraryPart(host)
const capturePart = createCapturePart(host, libraryPart)
const updatesPart = createUpdatesPart(host, libraryPart, capturePart, { stopEverything, exit })
const startAtLogin = createStartAtLogin({ app, loginItem: system.loginItem, store: settings })

answerPages(bridge, {
  ...absentServices({ settings, account }),
  ...shellHandlers({
    mainWindow,
    backgroundRun,
    gameWatch,
    sessionReview,
    elevation,
    captureActions,
    captureLock,
    neighbours,
  }),
  ...libraryPart.handlers,
  ...capturePart.handlers,
  ...updatesPart.handlers,
  signIn: signInHandlers({
    system,
    links,
    tokens,
    account,
    exchange: createTokenExchange(tokenEndpointOf(configuration)),
    neighbours,
  }),
  settings: settingsHandlers({
    store: settings,
    neighbours,
    dialogs,
    backgroundRun,
    applyLoginItem: startAtLogin.apply,
    undoWindowPlacement: () => void placement.undo(),
  }),
})
pages.serve(CLIENT_CONFIGURATION_PATH, () => Response.json(configuration))

const ownLink = findLink(app.startArguments)
if (ownLink) links.deliver(ownLink)
windows.decideClose(MAIN_WINDOW, backgroundRun.decideClose)
// A failure that nobody waited for must not end a running recording.
process.on('unhandledRejection', (error) => console.warn('[host] unexpected failure', error))
process.on('SIGINT', () => void quit())
process.on('SIGTERM', () => void quit())
process.on('SIGHUP', () => void quit()) // the terminal was closed
process.on('disconnect', () => void quit()) // the program that started this one has gone

console.log(`[runtime] Overwolf runtime: ${build.isOverwolfRuntime}`)
if (noteFirstLaunch(app.folders.userData))
  captureActions.record({ action: 'first_launch', appVersion: app.version, locale: app.locale })
void startService('[startup] links do not lead to Kestova', () => system.registerLinkScheme(LINK_SCHEME))
backgroundRun.startTray()
await startAtLogin.applyFirstTime()

const startsHidden = app.startArguments.includes(HIDDEN_START) || system.loginItem.openedHidden
mainWindow.open({ show: !startsHidden || !backgroundRun.hasTray() })
instance.onSecondStart((startArguments) => {
  const link = findLink(startArguments)
  if (link) links.deliver(link)
  void mainWindow.bringForward()
})

await startService('[startup] the clip library could not start', libraryPart.library.start)
await capturePart.start()
await updatesPart.start()
capturePart.platform.load() // everybody who waits for the packages listens by now
