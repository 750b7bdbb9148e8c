/*
 * Declares the game page's route, for players with an account. The id in the address reaches the
 * page as a prop.
 */
import type { AppRoute } from '../../core/navigation/route-meta.ts'

export const gameRoutes: readonly AppRoute[] = [
  {
    path: '/games/external/:externalGameId',
    name: 'external-game-details',
    component: () => import('./GamePage.vue'),
    props: true,
    meta: {
      access: 'account',
      texts: ['pages.games', 'pages.reviews', 'modals', 'social', 'toast'],
      backLabel: 'game',
      title: 'labels.pageTitle.game',
    },
  },
]
