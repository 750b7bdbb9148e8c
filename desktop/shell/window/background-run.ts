import { setTimeout as delay } from 'node:timers/promises'
import type { AppWindow, CloseDecider, Dialogs, Notices, Tray, TrayMenuItem } from '../../runtime/runtime.ts'
import type { SettingsStore } from '../settings/settings-store.ts'
import type { SystemTexts } from '../../texts/system-texts.ts'
import { closeDecision } from './close-policy.ts'
import type { MainWindow } from './main-window.ts'

/** Whether Kestova goes on in the tray when its window closes: the question, the tray's menu and the reminder. */
export interface BackgroundRun {
  isEnabled(): boolean
  /** Answers the new state. Without a tray there is no background to go to. */
  enable(on: boolean): Promise<boolean>
  hasTray(): boolean
  startTray(): void
  /** The player has chosen another language. */
  renameMenu(): void
  stopTray(): void
  /** The user closes the main window. */
  decideClose: CloseDecider
}

/** How long the question waits for the window to be hidden. */
const LEAVE_MS = 3000

const left = (window: AppWindow | undefined) =>
  new Promise<void>((resolve) => {
    const unsubscribe = window?.on('hide', () => {
      unsubscribe?.()
      resolve()
    })
    if (!window) resolve()
  })

export function createBackgroundRun(options: {
  store: Pick<SettingsStore, 'get' | 'write'>
  dialogs: Pick<Dialogs, 'message'>
  notices: Notices
  mainWindow: Pick<MainWindow, 'current' | 'bringForward'>
  /** Answers nothing when the desktop has no place for a tray icon. */
  createTray: () => Tray | undefined
  texts: () => Pick<SystemTexts, 'tray' | 'closing' | 'running'>
  qaMode: boolean
  isQuitting: () => boolean
  /** Hears the new state. */
  onChanged: (isEnabled: boolean) => void
  /** The player wants Kestova to end. */
  quit: () => void
}): BackgroundRun {
  const { store, dialogs, notices, mainWindow, createTray, texts, qaMode, isQuitting, quit } = options
  let tray: Tray | undefined
  let noticeShown = false
  let asking = false

  const isEnabled = () => store.get('backgroundRunConsent') === 'enabled'

  async function consent(answer: 'enabled' | 'declined') {
    await store.write({ backgroundRunConsent: answer })
    tray?.setMenu(menu())
    options.onChanged(isEnabled())
  }

  async function toggleFromTray() {
    await consent(isEnabled() ? 'declined' : 'enabled')
    const window = mainWindow.current
    const inSight = window?.isVisible || window?.isMinimized
    if (!isEnabled() && !inSight) quit()
  }

  const menu = (): TrayMenuItem[] => [
    { label: texts().tray.open, onClick: () => void mainWindow.bringForward() },
    {
      label: texts().tray.background,
      kind: 'checkbox',
      checked: isEnabled(),
      onClick: () => void toggleFromTray(),
    },
    { kind: 'separator' },
    { label: texts().tray.quit, onClick: quit },
  ]

  function remind() {
    if (noticeShown) return
    noticeShown = true
    notices.show({ ...texts().running, onClick: () => void mainWindow.bringForward() })
  }

  /** Hides the window first, so that it can't take the focus from the question. Cancel shows it again. */
  async function ask() {
    if (asking) return
    asking = true
    try {
      await Promise.race([left(mainWindow.current), delay(LEAVE_MS)])
      const { title, message, detail, keepRunning, quit: quitWhenClosed, cancel } = texts().closing
      const answer = await dialogs.message({
        type: 'question',
        title,
        message,
        detail,
        buttons: [keepRunning, quitWhenClosed, cancel],
        defaultButton: 0,
        cancelButton: 2,
      })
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
    renameMenu: () => tray?.setMenu(menu()),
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
