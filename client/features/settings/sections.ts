/*
 * Lists the sections of the settings, for the account and for this machine, and decides which of
 * them are offered. The filters keep the order of the constant lists, so moving an entry there
 * moves it in the result too. `resolveSettingsSection` picks the section to open from such a list
 * and falls back to its first entry, so the order also decides the fallback.
 */
import type {
  AccountSettingsSection,
  DesktopSettingsSection,
  SettingsSection,
} from '../../core/navigation/settings-sheet.ts'
import type { MascotName } from '../../widgets/PixelCharacter.vue'

/**
 * `Id` narrows the ids, so that each list below accepts only sections of its own kind.
 */
export interface SectionDescriptor<Id extends SettingsSection = SettingsSection> {
  readonly id: Id
  readonly icon: string
  /** The colour of the section's icon while it is open. */
  readonly accent: string
  /** The character beside the section's name. */
  readonly buddy: MascotName
}

/**
 * Only `creator` is ever filtered out, so the account's list is never empty.
 */
export const ACCOUNT_SETTINGS_SECTIONS: readonly SectionDescriptor<AccountSettingsSection>[] = [
  { id: 'account', icon: 'tabler-user-circle', accent: 'var(--color-teal-400)', buddy: 'torrib' },
  { id: 'social', icon: 'tabler-users', accent: 'var(--color-pink-400)', buddy: 'zell' },
  { id: 'notifications', icon: 'tabler-bell', accent: 'var(--color-lime-400)', buddy: 'pardo' },
  { id: 'creator', icon: 'tabler-rosette-discount-check', accent: 'var(--color-violet-400)', buddy: 'zell' },
]

/** Only members of the creator program have a dashboard. */
export const accountSettingsSections = (hasDashboard: boolean) =>
  ACCOUNT_SETTINGS_SECTIONS.filter(({ id }) => id !== 'creator' || hasDashboard)

/**
 * `isDesktopSettingsSection` searches this list, so an id that is missing here doesn't count as a
 * desktop section.
 */
export const DESKTOP_SETTINGS_SECTIONS: readonly SectionDescriptor<DesktopSettingsSection>[] = [
  { id: 'capture', icon: 'tabler-video', accent: 'var(--color-teal-400)', buddy: 'torrib' },
  { id: 'hotkeys', icon: 'tabler-keyboard', accent: 'var(--color-lime-400)', buddy: 'zell' },
  { id: 'cloud', icon: 'tabler-cloud-upload', accent: 'var(--color-violet-400)', buddy: 'torrib' },
  { id: 'overlay', icon: 'tabler-stack-2', accent: 'var(--color-pink-400)', buddy: 'pardo' },
  { id: 'developer', icon: 'tabler-tool', accent: 'var(--color-lime-400)', buddy: 'torrib' },
  { id: 'app', icon: 'tabler-device-desktop', accent: 'var(--color-text)', buddy: 'zell' },
  { id: 'privacy', icon: 'tabler-shield-lock', accent: 'var(--color-teal-400)', buddy: 'pardo' },
  { id: 'streaming', icon: 'tabler-broadcast', accent: 'var(--color-violet-400)', buddy: 'torrib' },
]

/** What this machine, this build and the player's account support. */
export interface SectionAvailability {
  /**
   * Decides about two sections, `capture` and `privacy`.
   */
  recorder: boolean
  cloudStore: boolean
  streaming: boolean
  developer: boolean
}

export function availableDesktopSections({ recorder, cloudStore, streaming, developer }: SectionAvailability) {
  // Holds only the sections that depend on something. With all four flags false, `hotkeys`,
  // `overlay` and `app` are left, as they have no entry.
  const offered: Partial<Record<DesktopSettingsSection, boolean>> = {
    capture: recorder,
    cloud: cloudStore,
    developer,
    privacy: recorder,
    streaming,
  }
  // This has to be `??`, since `||` would turn a false into true and offer the section anyway.
  return DESKTOP_SETTINGS_SECTIONS.filter(({ id }) => offered[id] ?? true)
}

/**
 * Says nothing about whether the section is available. Undefined gives false.
 */
export const isDesktopSettingsSection = (id: SettingsSection | undefined): id is DesktopSettingsSection =>
  DESKTOP_SETTINGS_SECTIONS.some((section) => section.id === id)

/** The requested section or, if it isn't available, the first one. */
export const resolveSettingsSection = (
  requested: SettingsSection | undefined,
  sections: readonly SectionDescriptor[],
): SectionDescriptor | undefined => sections.find(({ id }) => id === requested) ?? sections[0]
