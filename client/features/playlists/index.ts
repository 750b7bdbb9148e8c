/*
 * Loads the playlist editor window when it is first rendered, with its texts.
 */
import { defineAsyncComponent } from 'vue'
import { withTexts } from '../../i18n/index.ts'

export const PlaylistEditorWindow = defineAsyncComponent(
  withTexts(() => import('./editor/PlaylistEditorWindow.vue'), 'pages.playlists', 'pages.games', 'social', 'toast'),
)
