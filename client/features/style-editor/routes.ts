/*
 * Declares the route of the template editor, with its access rule, its window frame and the groups
 * of texts that it needs.
 */
import type { AppRoute } from '../../core/navigation/route-meta.ts'

export const styleEditorRoutes: readonly AppRoute[] = [
  {
    path: '/content/styles/:packId',
    name: 'style-pack-editor',
    // The import runs only when the route is visited, which keeps the editor out of the initial
    // download.
    component: () => import('./StylePackEditorPage.vue'),
    meta: {
      access: 'account',
      guestFeature: 'style_packs',
      frame: 'bare',
      movesWindow: true,
      texts: [
        'pages.captures.stylePacks',
        'pages.captures',
        'pages.captionStudio',
        'pages.community',
        'pages.content',
        'desktop',
        'toast',
      ],
      title: 'labels.pageTitle.styleEditor',
    },
  },
]
