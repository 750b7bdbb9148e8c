import { defineAsyncComponent } from 'vue'
import { withTexts } from '../../i18n/index.ts'

/** Comes behind the first page; what was pressed by then opens with it. */
export const ContentCreation = defineAsyncComponent(
  withTexts(() => import('./ContentCreation.vue'), 'achievements', 'pages.addContent', 'pages.content', 'postFlow'),
)
