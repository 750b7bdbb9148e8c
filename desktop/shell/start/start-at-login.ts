import type { AppIdentity, SystemServices } from '../../runtime/runtime.ts'
import { HIDDEN_START } from '../../runtime/system/registration.ts'
import type { SettingsStore } from '../settings/settings-store.ts'

/** Whether the system starts Kestova when the user signs in. A program run from its sources never does. */
export interface StartAtLogin {
  apply(on: boolean): Promise<void>
  /** The first start of an installed program turns it on, once. */
  applyFirstTime(): Promise<void>
}

export function createStartAtLogin({
  app,
  loginItem,
  store,
}: {
  app: Pick<AppIdentity, 'packaged'>
  loginItem: SystemServices['loginItem']
  store: SettingsStore
}): StartAtLogin {
  async function apply(on: boolean) {
    if (!app.packaged) return
    try {
      await loginItem.set(on ? [HIDDEN_START] : undefined)
    } catch (error) {
      console.warn('[startup] failed to update the OS login item', error)
    }
  }

  return {
    apply,
    async applyFirstTime() {
      if (!app.packaged || store.read().launchOnStartup !== undefined) return
      await apply(true)
      await store.write({ launchOnStartup: true })
    },
  }
}
