/*
 * Defines the fallback route, whose pattern takes any path that no more specific route matches, at
 * any depth.
 */
import type { AppRoute } from '../../core/navigation/route-meta.ts'

export const notFoundRoutes: readonly AppRoute[] = [
  {
    path: '/:catchAll(.*)*',
    name: 'not-found',
    component: () => import('./NotFoundPage.vue'),
    meta: {
      access: 'visitors',
      texts: ['pages.notFound'],
      title: 'labels.pageTitle.notFound',
      robots: 'noindex, follow',
    },
  },
]
