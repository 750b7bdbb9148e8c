/*
 * Registers the weekly update page with `account` access; its code is loaded only when the route
 * is visited.
 */
import type { AppRoute } from '../../core/navigation/route-meta.ts'

export const weeklyUpdateRoutes: readonly AppRoute[] = [
  {
    path: '/discover/weekly-update',
    name: 'weekly-update',
    component: () => import('./WeeklyUpdateDiscoveryPage.vue'),
    meta: {
      access: 'account',
      texts: ['pages.discover'],
      backLabel: 'weeklyUpdate',
      title: 'labels.pageTitle.weeklyUpdate',
    },
  },
]
