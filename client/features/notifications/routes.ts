/*
 * Defines the route to the notifications, which asks for an account and loads its page on first
 * use.
 */
import type { AppRoute } from '../../core/navigation/route-meta.ts'

export const notificationsRoutes: readonly AppRoute[] = [
  {
    path: '/notifications',
    name: 'notifications',
    component: () => import('./NotificationsPage.vue'),
    meta: { access: 'account', backLabel: 'notifications', title: 'labels.pageName.notifications' },
  },
]
