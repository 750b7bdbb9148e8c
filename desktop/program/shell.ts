import { join } from 'node:path'
import { settings as settingsFamily } from '../../shared/bridge/settings.ts'
import { signIn } from '../../shared/bridge/sign-in.ts'
import { windowControls } from '../../shared/bridge/window-controls.ts'
import { shellHandlers } from '../shell/shell-handlers.ts'
import { createLinkDelivery } from '../shell/sign-in/links.ts'
import { createElevation } from '../shell/start/elevation.ts'
import { createStartAtLogin } from '../shell/start/start-at-login.ts'
import { createBackgroundRun } from '../shell/window/background-run.ts'
import { createFarewell } from '../shell/window/farewell.ts'
import { MAIN_WINDOW } from '../shell/window/main-window.ts'
import { createRunningWork } from '../shell/window/running-work.ts'
import type { CaptionsPart } from './captions.ts'
import type { CapturePart } from './capture.ts'
import type { Host } from './host.ts'

interface Program {
  startCommand: readonly string[]
  quit(): Promise<void>
  /** The player was asked whether it may end, and wants it to go on. */
  onStay(): void
  /** Ends every service, so that the program can be started anew with other rights. */
  stopEverything(): Promise<void>
}

/** What players have of the program around its pages: window, links, icon in the tray, and the ways to start and end it. */
export function createShellPart(
  { runtime, flags, settings, texts, mainWindow, captureActions, isQuitting }: Host,
  { onLanguageChosen }: CaptionsPart,
  { following }: CapturePart,
  { startCommand, quit, onStay, stopEverything }: Program,
) {
  const { app, bridge, dialogs, instance, notices, system, windows } = runtime

  mainWindow.onMaximizeChanged((isMaximized) => bridge.send(windowControls.onMaximizeChange, isMaximized))
  mainWindow.onForegroundChanged((isInForeground) => bridge.send(windowControls.onForegroundChange, isInForeground))

  const links = createLinkDelivery({
    sendSignIn: (link) => bridge.send(signIn.onOidcCallback, link),
    sendRoute: (path) => bridge.send(signIn.onAppNavigate, path),
  })
  mainWindow.onPageLeft(links.pageLeft)
  mainWindow.onPageReturned(links.pageReturned)

  const runningWork = createRunningWork()
  mainWindow.onPageLeft(() => runningWork.setPosting(false))
  const farewell = createFarewell({
    mainWindow,
    ask: () => bridge.send(windowControls.onEnd, undefined),
    running: runningWork.list,
    async givesUp(work) {
      const { title, message, quit: quitAnyway, stay, ...about } = texts().stillBusy
      const detail = work.map((each) => about[each]).join('\n')
      const box = { type: 'question', title, message, detail, buttons: [stay, quitAnyway], cancelButton: 0 } as const
      return (await dialogs.message(box)) === 1
    },
    onStay,
  })
  // Signals, and the end of the program that started this one, leave no time to ask.
  async function askToQuit() {
    if (!(await farewell.mayEnd())) return
    void mainWindow.current?.close()
    void quit()
  }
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
    quit: () => void askToQuit(),
  })
  onLanguageChosen(backgroundRun.renameMenu)
  windows.decideClose(MAIN_WINDOW, backgroundRun.decideClose)

  const elevation = createElevation({
    packaged: app.packaged,
    startCommand,
    beforeExit: stopEverything,
    releaseInstance: () => instance.release(),
  })

  return {
    links,
    backgroundRun,
    runningWork,
    startAtLogin: createStartAtLogin({ app, loginItem: system.loginItem, store: settings }),
    mayEnd: farewell.mayEnd,
    /** Quits, unless the player is asked about something unfinished and stays. */
    askToQuit,
    stops: { tray: backgroundRun.stopTray },
    handlers: shellHandlers({
      mainWindow,
      farewell,
      runningWork,
      elevation,
      elevationBlock: following.gameWatch.elevationBlock,
      captureActions,
    }),
  }
}
