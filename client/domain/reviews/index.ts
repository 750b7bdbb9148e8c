/*
 * Loads the review editor and its texts only when first rendered.
 */
import { defineAsyncComponent } from 'vue'
import { withTexts } from '../../i18n/index.ts'

export const ReviewEditorWindow = defineAsyncComponent(
  withTexts(() => import('./editor/ReviewEditorWindow.vue'), 'pages.reviews', 'pages.games', 'toast'),
)
