/*
 * Declares the feed's route, which guests may open too, loads the page's code on demand and takes
 * the scroll position to restore from `feedReturn`.
 */
import type { AppRoute } from '../../core/navigation/route-meta.ts'
import { feedReturn } from './feed-return.ts'

export const feedRoutes: readonly AppRoute[] = [
  {
    path: '/feed',
    name: 'feed',
    component: () => import('./FeedPage.vue'),
    meta: {
      access: 'guests',
      texts: ['feed', 'social', 'connections', 'follows', 'postFlow', 'toast', 'pages.games'],
      backLabel: 'feed',
      title: 'labels.pageName.feed',
      tourPage: 'FEED',
      restoredScroll: feedReturn.restoredScroll,
    },
  },
]
