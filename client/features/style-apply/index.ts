/*
 * Offers the style features to the rest of the client. The host is exported directly, while the
 * dialogs are loaded with their texts when first rendered, so neither delays the start.
 */
import { defineAsyncComponent } from 'vue'
import { withTexts } from '../../i18n/index.ts'

export type { ChosenStyle } from './choice/style-choice.ts'
export type { StyledSection } from './sections/section-styles.ts'
export { default as StyleApplyHost } from './host/StyleApplyHost.vue'
export const BulkStyleDialog = defineAsyncComponent(
  withTexts(() => import('./bulk/BulkStyleDialog.vue'), 'pages.captures', 'pages.captures.stylePacks'),
)
export const VodSectionStyleDialog = defineAsyncComponent(
  withTexts(() => import('./sections/VodSectionStyleDialog.vue'), 'pages.captures', 'pages.captures.stylePacks'),
)
