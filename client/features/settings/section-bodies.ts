import { defineAsyncComponent, type Component } from 'vue'
import type { SettingsSection } from '../../core/navigation/settings-sheet.ts'
import { withTexts } from '../../i18n/index.ts'

/** What each section shows. One that has nothing yet stays out of the list. */
export const sectionBodies: Partial<Record<SettingsSection, Component>> = {
  account: defineAsyncComponent(
    withTexts(() => import('./account/AccountSettings.vue'), 'pages.dashboard', 'pages.profile', 'settings', 'toast'),
  ),
  social: defineAsyncComponent(
    withTexts(
      () => import('./social/SocialSettings.vue'),
      ...(['connections', 'follows', 'blocking', 'pages.dashboard', 'settings', 'toast'] as const),
    ),
  ),
  notifications: defineAsyncComponent(
    withTexts(() => import('./notifications/NotificationSettings.vue'), 'notifications'),
  ),
  creator: defineAsyncComponent(
    withTexts(() => import('./creator/CreatorSettings.vue'), 'pages.dashboard', 'settings', 'toast'),
  ),
  cloud: defineAsyncComponent(withTexts(() => import('./cloud/CloudSettings.vue'), 'pages.captures')),
  capture: defineAsyncComponent(() => import('./capture/CaptureSettings.vue')),
  hotkeys: defineAsyncComponent(() => import('./hotkeys/HotkeySettings.vue')),
  overlay: defineAsyncComponent(() => import('./overlay/OverlaySettings.vue')),
  developer: defineAsyncComponent(() => import('./developer/DeveloperSettings.vue')),
  app: defineAsyncComponent(withTexts(() => import('./app/AppSettings.vue'), 'legal')),
  streaming: defineAsyncComponent(withTexts(() => import('./streaming/StreamingSettings.vue'), 'pages.captures')),
  privacy: defineAsyncComponent(() => import('./privacy/PrivacySettings.vue')),
}
