/*
 * Declares the route of the page for creating a profile, which is loaded on demand and shown in
 * the bare frame.
 */
import type { AppRoute } from '../../core/navigation/route-meta.ts'

export const createProfileRoutes: readonly AppRoute[] = [
  {
    path: '/create-profile',
    name: 'create-profile',
    component: () => import('./CreateProfilePage.vue'),
    meta: {
      access: 'visitors',
      frame: 'bare',
      movesWindow: true,
      texts: ['pages.userCreate', 'pages.profile', 'social', 'toast'],
      title: 'labels.pageTitle.createProfile',
    },
  },
]
