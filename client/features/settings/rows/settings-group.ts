import type { InjectionKey } from 'vue'

/** True inside a group. The index then lists the group's title instead of each row. */
export const settingsGroup: InjectionKey<boolean> = Symbol('settings group')
