/*
 * Exports the host of the settings sheet directly, and a setup dialog that is loaded only when it
 * is first rendered.
 */
import { defineAsyncComponent } from 'vue'
import { withTexts } from '../../i18n/index.ts'

export { default as SettingsSheetHost } from './SettingsSheetHost.vue'

export const StreamerSetupDialog = defineAsyncComponent(
  withTexts(() => import('./streaming/StreamerSetupDialog.vue'), 'desktop', 'pages.captures'),
)
