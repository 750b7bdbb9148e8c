import { shallowReactive } from 'vue'
import type { ElectronApi } from '../../../../shared/bridge/index.ts'
import { getBridge } from '../../../core/build.ts'
import { DESKTOP_SETTING_CHANGED } from '../../../core/navigation/settings-sheet.ts'
import { failureText } from '../../../core/service/http.ts'

type Operations = ElectronApi['settings']

/**
 * All settings of the host that have a `get…` and a `set…` function, by the name that follows: "clipLength",
 * "inGameBanner".
 */
type Settings = {
  [
    Get in keyof Operations as Get extends `get${infer Name}`
      ? `set${Name}` extends keyof Operations
        ? Operations[Get] extends () => Promise<unknown>
          ? Uncapitalize<Name>
          : never
        : never
      : never
  ]: {
    value: Awaited<ReturnType<Operations[Get]>>
    change: Get extends `get${infer Name}` ? Parameters<Operations[`set${Name}` & keyof Operations]> : never
  }
}
export type SettingName = keyof Settings
export type SettingValue<Name extends SettingName> = Settings[Name]['value']

export interface Setting<Name extends SettingName> {
  /** The value that the host has stored, never one that is still being saved. Undefined until its first answer. */
  readonly value: SettingValue<Name> | undefined
  /** Never rejects. If the value can't be stored, the old one stays. */
  change(...wanted: Settings[Name]['change']): Promise<void>
}

/** The names of the bridge's functions are made from the setting's name, so TypeScript can't check them. */
type Callable = Readonly<Record<string, (...wanted: readonly unknown[]) => Promise<unknown>>>

function createSetting(name: string) {
  const member = name.charAt(0).toUpperCase() + name.slice(1)
  const call = (operation: 'get' | 'set', ...wanted: readonly unknown[]) =>
    (getBridge()?.settings as Callable | undefined)?.[operation + member]?.(...wanted)
  let [asked, taken, changing] = [0, 0, 0]

  /** Only uses the latest answer, as answers may arrive in another order. */
  async function take(answer: Promise<unknown> | undefined) {
    const question = ++asked
    try {
      const stored = await answer
      if (stored === undefined || question < taken) return
      taken = question
      setting.value = stored
    } catch (error) {
      console.warn(`[settings] ${name} stays as it was:`, failureText(error))
    }
  }

  const setting = shallowReactive({
    value: undefined as unknown,
    async load() {
      // While a change is being stored, the host would still return the old value.
      if (changing === 0) await take(call('get'))
    },
    async change(...wanted: readonly unknown[]) {
      changing += 1
      await take(call('set', ...wanted))
      changing -= 1
      window.dispatchEvent(new Event(DESKTOP_SETTING_CHANGED))
    },
  })
  return setting
}

const settings = new Map<SettingName, ReturnType<typeof createSetting>>()

/**
 * A setting of this machine. All its users share one object, and each use loads the value again. If that fails, other
 * settings aren't affected.
 *
 *     const clipping = useSetting('clipping')
 *     const isIdle = computed(() => !clipping.value)
 *
 * For a complete row, see `SettingRow`.
 */
export function useSetting<Name extends SettingName>(name: Name): Setting<Name> {
  const setting = settings.get(name) ?? createSetting(name)
  settings.set(name, setting)
  void setting.load()
  return setting as Setting<Name>
}
