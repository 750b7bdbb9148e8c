import { defineAsyncComponent } from 'vue'
import { withTexts } from '../../i18n/index.ts'

/** Loaded after the first page. If a button is pressed before that, its dialog opens as soon as possible. */
export const ContentCreation = defineAsyncComponent(
  withTexts(() => import('./ContentCreation.vue'), 'achievements', 'pages.addContent', 'pages.content', 'postFlow'),
)
