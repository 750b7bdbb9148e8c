import type { InjectionKey } from 'vue'

/** True inside a group, whose title stands in the index for all its rows. */
export const settingsGroup: InjectionKey<boolean> = Symbol('settings group')
