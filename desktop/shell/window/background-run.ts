import type { CloseDecider, Dialogs, Notices, Tray, TrayMenuItem } from '../../runtime/runtime.ts'
import type { SettingsStore } from '../settings/settings-store.ts'
import { closeDecision } from './close-policy.ts'
import type { MainWindow } from './main-window.ts'

/** Whether Kestova goes on in the tray when its window closes: the question, the tray's menu and the reminder. */
export interface BackgroundRun {
  isEnabled(): boolean
  /** Answers the new state. Without a tray there is no background to go to. */
  enable(on: boolean): Promise<boolean>
  hasTray(): boolean
  startTray(): void
  stopTray(): void
  /** The user closes the main window. */
  decideClose: CloseDecider
}

const QUESTION = {
  type: 'question',
  title: 'Run Kestova in the background?',
  message: 'Keep Kestova running after you close the window?',
  detail:
    'Kestova can stay in the system tray so it keeps capturing clips and delivering notifications any time. ' +
    'You can change this whenever you like from the tray icon.',
  buttons: ['Keep running in the background', 'Quit when closed', 'Cancel'],
  defaultButton: 0,
  cancelButton: 2,
} as const

const NOTICE = {
  title: 'Kestova is still running',
  body:
    'Kestova keeps running in the background so you can capture any time. ' +
    'Use the tray icon to reopen it, or Quit to exit fully.',
}

export function createBackgroundRun(options: {
  store: Pick<SettingsStore, 'get' | 'write'>
  dialogs: Pick<Dialogs, 'message'>
  notices: Notices
  mainWindow: Pick<MainWindow, 'current' | 'bringForward'>
  /** Answers nothing when the desktop has no place for a tray icon. */
  createTray: () => Tray | undefined
  qaMode: boolean
  isQuitting: () => boolean
  /** The player wants Kestova to end. */
  quit: () => void
}): BackgroundRun {
  const { store, dialogs, notices, mainWindow, createTray, qaMode, isQuitting, quit } = options
  let tray: Tray | undefined
  let noticeShown = false
  let asking = false

  const isEnabled = () => store.get('backgroundRunConsent') === 'enabled'

  async function consent(answer: 'enabled' | 'declined') {
    await store.write({ backgroundRunConsent: answer })
    tray?.setMenu(menu())
  }

  async function toggleFromTray() {
    await consent(isEnabled() ? 'declined' : 'enabled')
    const window = mainWindow.current
    const inSight = window?.isVisible || window?.isMinimized
    if (!isEnabled() && !inSight) quit()
  }

  const menu = (): TrayMenuItem[] => [
    { label: 'Open Kestova', onClick: () => void mainWindow.bringForward() },
    {
      label: 'Run in the background when closed',
      kind: 'checkbox',
      checked: isEnabled(),
      onClick: () => void toggleFromTray(),
    },
    { kind: 'separator' },
    { label: 'Quit Kestova', onClick: quit },
  ]

  function remind() {
    if (noticeShown) return
    noticeShown = true
    notices.show({ ...NOTICE, onClick: () => void mainWindow.bringForward() })
  }

  /** The window has already left the screen; Cancel brings it back. */
  async function ask() {
    if (asking) return
    asking = true
    try {
      const answer = await dialogs.message(QUESTION)
      if (isQuitting()) return
      if (answer === 2) return void (await mainWindow.bringForward())
      await consent(answer === 0 ? 'enabled' : 'declined')
      if (answer === 0 && tray) remind()
      else quit()
    } catch (error) {
      console.warn('[consent] background-run dialog failed', error)
      if (!isQuitting()) quit()
    } finally {
      asking = false
    }
  }

  return {
    isEnabled,
    async enable(on) {
      if (on && !tray) return false
      await consent(on ? 'enabled' : 'declined')
      return isEnabled()
    },
    hasTray: () => tray !== undefined,
    startTray() {
      try {
        tray = createTray()
        tray?.setMenu(menu())
      } catch (error) {
        console.warn('[tray] failed to create system tray', error)
      }
    },
    stopTray() {
      tray?.destroy()
      tray = undefined
    },
    decideClose(hasPage) {
      const decision = closeDecision({
        quitting: isQuitting(),
        qaMode,
        hasTray: tray !== undefined,
        consent: store.get('backgroundRunConsent'),
      })
      if (decision === 'ask') void ask()
      if (decision === 'hide') remind()
      if (decision === 'ask' || decision === 'hide') return 'hide'
      if (isQuitting()) return 'close'
      setImmediate(quit) // the window's own closing ends first
      return hasPage ? 'stay' : 'close'
    },
  }
}
