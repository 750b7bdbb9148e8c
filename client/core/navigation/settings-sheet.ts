import { ref } from 'vue'

/** Asks the frame to open the desktop settings. */
export const OPEN_DESKTOP_SETTINGS = 'kestova:open-desktop-settings'
/** Told once they have closed, as what they show elsewhere may have changed. */
export const DESKTOP_SETTINGS_CLOSED = 'kestova:desktop-settings-closed'

export type SettingsSection = 'account' | 'social' | 'creator' | 'notifications' | 'streaming'
export type PeopleView = 'incoming' | 'blocked'

export interface SettingsRequest {
  section: SettingsSection
  anchor?: string | undefined
}

/** The settings lie over whatever page is open. */
export const settingsSheetOpen = ref(false)

let request: SettingsRequest | undefined
let detail: PeopleView | undefined

/** Opens the sheet at a section, and there at an anchor. */
export function requestSettingsSheet(section: SettingsSection, anchor?: string, people?: PeopleView) {
  request = { section, anchor }
  if (people) detail = people
  settingsSheetOpen.value = true
}

export function takeSettingsRequest(): SettingsRequest | undefined {
  const taken = request
  request = undefined
  return taken
}

export function takeSettingsDetail(): PeopleView | undefined {
  const taken = detail
  detail = undefined
  return taken
}
