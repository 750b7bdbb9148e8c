/*
 * Defines the library panel and the upload window as async components, imported only when first
 * rendered.
 */
import { defineAsyncComponent } from 'vue'
import { withTexts } from '../../i18n/index.ts'

export const CloudLibraryPanel = defineAsyncComponent(
  withTexts(() => import('./CloudLibraryPanel.vue'), 'pages.addContent'),
)
export const ContentUploadWindow = defineAsyncComponent(() => import('./upload/ContentUploadWindow.vue'))
