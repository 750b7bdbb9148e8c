/*
 * Declares the `/content` route with its navigation metadata; the page's code is imported only
 * when the route is opened.
 */
import type { AppRoute } from '../../core/navigation/route-meta.ts'

export const capturesRoutes: readonly AppRoute[] = [
  {
    path: '/content',
    name: 'content',
    component: () => import('./ContentPage.vue'),
    meta: {
      access: 'guests',
      texts: ['pages.captures', 'pages.content', 'pages.captionStudio', 'postFlow', 'toast', 'wins'],
      backLabel: 'content',
      title: 'labels.pageName.content',
      tourPage: 'CONTENT',
    },
  },
]
