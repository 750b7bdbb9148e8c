/*
 * Declares the pages for writing a review, which needs an account, and for reading one, which
 * visitors may do too.
 */
import type { AppRoute } from '../../core/navigation/route-meta.ts'

export const reviewsRoutes: readonly AppRoute[] = [
  {
    path: '/reviews/add',
    name: 'add-review',
    // Imported inside a function, so the page's code is loaded only when the route is visited.
    component: () => import('./AddReviewPage.vue'),
    meta: {
      access: 'account',
      guestFeature: 'community_write',
      texts: ['pages.reviews', 'pages.games', 'toast'],
      title: 'labels.pageTitle.writeReview',
    },
  },
  {
    path: '/reviews/:slug',
    name: 'review',
    // `props` hands the slug from the path to the page as a prop.
    component: () => import('./ReviewPage.vue'),
    props: true,
    meta: {
      access: 'visitors',
      texts: ['pages.reviews', 'pages.explore', 'pages.content', 'social', 'follows', 'toast'],
      backLabel: 'review',
      title: 'labels.pageName.review',
    },
  },
]
