/*
 * Shows a small consent window and remembers that it was answered. offer() starts settle(), which
 * asks the platform whether consent is needed and then waits in ask() until the window has closed.
 * The page's accept and manage calls leave their choice in `answer` and close the window, and that
 * closing lets ask() return the choice. Without a choice nothing is stored, so a later start can
 * ask again.
 */
import type { Handlers } from '../../../shared/bridge/define.ts'
import type { cmpAPI } from '../../../shared/bridge/small-windows.ts'
import type { PlatformAds } from '../../platform/game-platform.ts'
import type { AppWindow, Windows } from '../../runtime/runtime.ts'
import type { SettingsStore } from '../settings/settings-store.ts'
import { placeOnPrimary } from '../window/place-window.ts'

type Answer = 'accept' | 'manage'

const SIZE = { width: 560, height: 470 }

/** Asks once, where the law wants it, how the platform's ads may use what they know. */
export interface AdConsent {
  readonly handlers: Handlers<typeof cmpAPI>
  readonly isOpen: boolean
  offer(): Promise<void>
}

export function createAdConsent({
  platform,
  windows,
  settings,
}: {
  platform: PlatformAds | undefined
  windows: Pick<Windows, 'open' | 'displays'>
  settings: Pick<SettingsStore, 'get' | 'write'>
}): AdConsent {
  let window: AppWindow | undefined
  let answer: Answer | undefined
  // Kept after it has settled, so one run asks at most once, and offers made at the same time wait
  // for the same window.
  let offering: Promise<void> | undefined

  /** Undefined when the player closes the window without an answer. */
  async function ask(): Promise<Answer | undefined> {
    const opened = windows.open({
      name: 'cmp-first-layer',
      path: '/pages/cmp-first-layer.html',
      bridge: 'cmpAPI',
      ...placeOnPrimary(await windows.displays(), SIZE),
      frameless: true,
      alwaysOnTop: true,
      backgroundColor: '#0b0b0d',
    })
    window = opened
    opened.on('load-failed', ({ description }) => {
      console.warn('[ads] the CMP first layer failed to load', description)
      void opened.close()
    })
    await new Promise<void>((closed) => void opened.on('closed', closed))
    window = undefined
    return answer
  }

  async function settle(ads: PlatformAds) {
    try {
      if (!(await ads.isCMPRequired())) return
      const given = await ask()
      if (given === undefined) return
      // Comes before the write: if the settings window fails to open, the answer is not stored.
      if (given === 'manage') await ads.openAdPrivacySettingsWindow()
      await settings.write({ cmpFirstLayerAnswered: true })
    } catch (error) {
      console.warn('[ads] CMP init failed', error)
    }
  }

  // The answer must be set before the window closes, because ask() reads it as soon as `closed`
  // arrives.
  const give = (given: Answer) => () => {
    answer = given
    void window?.close()
  }

  return {
    get isOpen() {
      return window !== undefined
    },
    handlers: {
      accept: give('accept'),
      manage: give('manage'),
      async vendors() {
        try {
          // The notice stays open beneath this window, since looking at the vendors is no answer.
          await platform?.openAdPrivacySettingsWindow({ tab: 'vendors', parent: window, modal: true })
        } catch (error) {
          console.warn('[ads] failed to open ad privacy settings', error)
        }
      },
    },
    async offer() {
      if (platform && settings.get('cmpFirstLayerAnswered') !== true) await (offering ??= settle(platform))
    },
  }
}
