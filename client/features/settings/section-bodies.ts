/*
 * Maps each section of the settings to the component that fills it, so that its code is loaded
 * only when it is first rendered. Some imports are wrapped in `withTexts` with the names of the
 * texts to go with them, the others are passed as they are. Either way `sectionOf` gets a loader
 * and makes an async component of it.
 */
import { type Component, defineAsyncComponent } from 'vue'
import type { SettingsSection } from '../../core/navigation/settings-sheet.ts'
import { withTexts } from '../../i18n/index.ts'
import SectionSkeleton from './rows/SectionSkeleton.vue'

/**
 * Called once per section, at module level. Calling it during a render would make a new component
 * type each time, and the section would be mounted anew and lose its state.
 */
const sectionOf = (loader: () => Promise<{ default: Component }>) =>
  defineAsyncComponent({ loader, loadingComponent: SectionSkeleton })

/** The content of each section. Sections without any aren't listed. */
export const sectionBodies: Partial<Record<SettingsSection, Component>> = {
  account: sectionOf(
    withTexts(() => import('./account/AccountSettings.vue'), 'pages.dashboard', 'pages.profile', 'settings', 'toast'),
  ),
  social: sectionOf(
    withTexts(
      () => import('./social/SocialSettings.vue'),
      'connections',
      'follows',
      'blocking',
      'pages.dashboard',
      'privacy',
      'settings',
      'toast',
    ),
  ),
  notifications: sectionOf(withTexts(() => import('./notifications/NotificationSettings.vue'), 'notifications')),
  creator: sectionOf(withTexts(() => import('./creator/CreatorSettings.vue'), 'pages.dashboard', 'settings', 'toast')),
  cloud: sectionOf(withTexts(() => import('./cloud/CloudSettings.vue'), 'pages.captures')),
  capture: sectionOf(() => import('./capture/CaptureSettings.vue')),
  hotkeys: sectionOf(() => import('./hotkeys/HotkeySettings.vue')),
  overlay: sectionOf(() => import('./overlay/OverlaySettings.vue')),
  developer: sectionOf(() => import('./developer/DeveloperSettings.vue')),
  app: sectionOf(withTexts(() => import('./app/AppSettings.vue'), 'legal', 'pages.dashboard')),
  streaming: sectionOf(withTexts(() => import('./streaming/StreamingSettings.vue'), 'pages.captures')),
  privacy: sectionOf(() => import('./privacy/PrivacySettings.vue')),
}
