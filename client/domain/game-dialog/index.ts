/*
 * Puts off loading the dialog until it is first rendered, along with its texts.
 */
import { defineAsyncComponent } from 'vue'
import { withTexts } from '../../i18n/index.ts'

export { useShownGame } from './use-shown-game.ts'

export const ExternalGameDetailModal = defineAsyncComponent(
  withTexts(() => import('./ExternalGameDetailModal.vue'), 'modals', 'pages.games', 'toast'),
)
