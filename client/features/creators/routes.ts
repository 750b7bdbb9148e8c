/*
 * Declares the two web-only pages of the creator program. Visitors may open the first, while the
 * application needs an account and asks search engines not to index it. Both components are
 * imported on demand, so their code can be loaded apart from the rest.
 */
import type { AppRoute } from '../../core/navigation/route-meta.ts'

export const creatorRoutes: readonly AppRoute[] = [
  {
    path: '/creators',
    name: 'creators',
    component: () => import('./CreatorsPage.vue'),
    meta: {
      access: 'visitors',
      frame: 'bare',
      texts: ['pages.creators', 'home'],
      webOnly: true,
      title: 'labels.pageTitle.creators',
      description: 'Join the free Kestova creator program and grow with the players who watch your clips.',
    },
  },
  {
    path: '/creators/apply',
    name: 'creators-apply',
    component: () => import('./CreatorsApplyPage.vue'),
    meta: {
      access: 'account',
      frame: 'bare',
      texts: ['pages.creators', 'home'],
      webOnly: true,
      title: 'labels.pageTitle.creatorApplication',
      robots: 'noindex',
    },
  },
]
