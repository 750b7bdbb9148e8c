import { ref, shallowRef } from 'vue'

/** Asks the frame to open the desktop settings. */
export const OPEN_DESKTOP_SETTINGS = 'kestova:open-desktop-settings'
/** Told after each change, for what the frame shows of them while they are open. */
export const DESKTOP_SETTING_CHANGED = 'kestova:desktop-setting-changed'
/** Told once they have closed, as what they show elsewhere may have changed. */
export const DESKTOP_SETTINGS_CLOSED = 'kestova:desktop-settings-closed'

export type AccountSettingsSection = 'account' | 'social' | 'notifications' | 'creator'
export type DesktopSettingsSection =
  | 'capture'
  | 'hotkeys'
  | 'cloud'
  | 'overlay'
  | 'developer'
  | 'app'
  | 'privacy'
  | 'streaming'
export type SettingsSection = AccountSettingsSection | DesktopSettingsSection
export type PeopleView = 'incoming' | 'blocked'

export interface SettingsRequest {
  section: SettingsSection
  anchor?: string | undefined
}

/** The settings lie over whatever page is open. */
export const settingsSheetOpen = ref(false)

const request = shallowRef<SettingsRequest>()
const detail = shallowRef<PeopleView>()

/** Opens the sheet at a section, and there at an anchor. */
export function requestSettingsSheet(section: SettingsSection, anchor?: string, people?: PeopleView) {
  request.value = { section, anchor }
  if (people) detail.value = people
  settingsSheetOpen.value = true
}

/** Can be watched: a request may also come while the sheet is open. */
export function takeSettingsRequest(): SettingsRequest | undefined {
  const taken = request.value
  request.value = undefined
  return taken
}

/** Can be watched as well. */
export function takeSettingsDetail(): PeopleView | undefined {
  const taken = detail.value
  detail.value = undefined
  return taken
}
