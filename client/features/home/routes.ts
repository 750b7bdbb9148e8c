/*
 * Maps the root path to the home page, whose component is only imported when the route needs it.
 */
import type { AppRoute } from '../../core/navigation/route-meta.ts'

export const homeRoutes: readonly AppRoute[] = [
  {
    path: '/',
    name: 'home',
    component: () => import('./HomePage.vue'),
    meta: { access: 'visitors', frame: 'bare', texts: ['home', 'merch'], title: '' },
  },
]
