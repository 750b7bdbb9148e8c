/*
 * Declares the route of the explore page with the settings that the app's navigation reads from
 * its meta data.
 */
import { exploreReturn } from '../../core/navigation/explore-return.ts'
import type { AppRoute } from '../../core/navigation/route-meta.ts'

export const exploreRoutes: readonly AppRoute[] = [
  {
    path: '/explore',
    name: 'explore',
    // The import runs when the route is first visited, so the page's code isn't part of the
    // initial load.
    component: () => import('./ExplorePage.vue'),
    meta: {
      access: 'anyone',
      texts: [
        'pages.explore',
        'pages.community',
        'pages.content',
        'pages.profile',
        'globalSearch',
        'integrations',
        'loginPrompt',
        'social',
        'follows',
        'blocking',
        'toast',
      ],
      backLabel: 'explore',
      title: 'labels.pageName.explore',
      tourPage: 'COMMUNITY',
      description:
        'Explore Kestova — trending clips and screenshots, players, playlists and game reviews from across the community.',
      blockedForMinors: true,
      restoredScroll: exploreReturn.restoredScroll,
    },
  },
]
