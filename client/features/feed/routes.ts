import type { AppRoute } from '../../core/navigation/route-meta.ts'
import { placeholder } from '../placeholder/index.ts'

export const feedRoutes: readonly AppRoute[] = [
  {
    path: '/feed',
    name: 'feed',
    component: () => import('./FeedPage.vue'),
    meta: {
      access: 'guests',
      texts: ['feed', 'social', 'connections', 'follows', 'postFlow', 'toast', 'pages.games'],
      backLabel: 'feed',
      title: 'Feed',
      tourPage: 'FEED',
    },
  },
  {
    path: '/discover/weekly-update',
    name: 'weekly-update',
    component: placeholder,
    meta: { access: 'account', backLabel: 'weeklyUpdate', title: 'Weekly News Update' },
  },
]
