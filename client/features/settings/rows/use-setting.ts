import { shallowReactive } from 'vue'
import type { ElectronApi } from '../../../../shared/bridge/index.ts'
import { getBridge } from '../../../core/build.ts'
import { DESKTOP_SETTING_CHANGED } from '../../../core/navigation/settings-sheet.ts'
import { failureText } from '../../../core/service/http.ts'

type Operations = ElectronApi['settings']

/** What the host keeps under one name, with `get…` and `set…` for it: "clipLength", "inGameBanner". */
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
  /** What the host has stored, never what was only asked for; undefined until its first answer. */
  readonly value: SettingValue<Name> | undefined
  /** Never fails: what cannot be stored stays as it was. */
  change(...wanted: Settings[Name]['change']): Promise<void>
}

/** The names of the bridge's functions are made from the setting's name, so TypeScript can't check them. */
type Callable = Readonly<Record<string, (...wanted: readonly unknown[]) => Promise<unknown>>>

function createSetting(name: string) {
  const member = name.charAt(0).toUpperCase() + name.slice(1)
  const call = (operation: 'get' | 'set', ...wanted: readonly unknown[]) =>
    (getBridge()?.settings as Callable | undefined)?.[operation + member]?.(...wanted)
  let [asked, taken, changing] = [0, 0, 0]

  /** Only uses the newest answer, as they may arrive in another order. */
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
 * One setting of this machine, the same wherever it is used, and read anew with each use. One that cannot be read leaves
 * all others alone.
 *
 *     const clipping = useSetting('clipping')
 *     const isIdle = computed(() => !clipping.value)
 *
 * `SettingRow` makes a whole row of one.
 */
export function useSetting<Name extends SettingName>(name: Name): Setting<Name> {
  const setting = settings.get(name) ?? createSetting(name)
  settings.set(name, setting)
  void setting.load()
  return setting as Setting<Name>
}
