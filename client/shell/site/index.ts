import { defineAsyncComponent } from 'vue'
import { withTexts } from '../../i18n/index.ts'

/** Brings its own texts, so that any page may end with it. */
export const PageFooter = defineAsyncComponent(withTexts(() => import('./PageFooter.vue'), 'pages.footer', 'legal'))
