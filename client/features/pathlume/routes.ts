/*
 * Declares the two swiping pages: one open to visitors, and one shared with a friend, which asks
 * for an account. Both are tied to the same dormant feature and load their code on demand.
 */
import type { AppRoute } from '../../core/navigation/route-meta.ts'

export const pathlumeRoutes: readonly AppRoute[] = [
  {
    path: '/pathlume',
    name: 'pathlume',
    component: () => import('./solo/SwipePage.vue'),
    meta: {
      access: 'visitors',
      texts: ['pages.pathlume', 'pages.games', 'loginPrompt'],
      dormantFeature: 'pathlume',
      backLabel: 'pathlume',
      title: 'labels.pageName.pathlume',
      description:
        'Swipe to find your next favorite game. Pathlume learns your taste and surfaces games you will actually want to play.',
    },
  },
  {
    path: '/pathlume/coop/:partnerId',
    name: 'pathlume-coop',
    // With `props: true`, the page receives `partnerId` from the path as a prop.
    component: () => import('./coop/CoopPage.vue'),
    props: true,
    meta: {
      access: 'account',
      texts: ['pages.pathlume', 'pages.games', 'loginPrompt'],
      dormantFeature: 'pathlume',
      title: 'labels.pageTitle.coopSwipe',
    },
  },
]
