/*
 * Declares the hashtag page's route and ties its scroll position to the snapshot of
 * `hashtagReturn`.
 */
import type { AppRoute } from '../../core/navigation/route-meta.ts'
import { hashtagReturn } from './hashtag-return.ts'

export const hashtagRoutes: readonly AppRoute[] = [
  {
    path: '/hashtag/:tag',
    name: 'hashtag',
    component: () => import('./HashtagView.vue'),
    // A missing or empty `ugc` becomes undefined, so the page has just one form of "not given".
    props: ({ params, query }) => ({ tag: params['tag'], ugc: String(query['ugc'] ?? '') || undefined }),
    meta: {
      access: 'account',
      texts: ['pages.hashtag', 'pages.profile', 'social', 'follows', 'toast'],
      backLabel: 'hashtag',
      title: 'labels.pageTitle.hashtag',
      restoredScroll: hashtagReturn.restoredScroll,
    },
  },
]
