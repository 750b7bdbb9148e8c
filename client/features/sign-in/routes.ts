/*
 * Declares the pages for signing in and for confirming an email address, all meant for visitors.
 * The code of each page is loaded when its route is first opened.
 */
import type { AppRoute } from '../../core/navigation/route-meta.ts'

export const signInRoutes: readonly AppRoute[] = [
  {
    path: '/login',
    name: 'login',
    component: () => import('./LoginPage.vue'),
    meta: { access: 'visitors', frame: 'bare', title: '' },
  },
  {
    path: '/authorize',
    name: 'authorize',
    component: () => import('./OidcCallbackPage.vue'),
    meta: { access: 'visitors', frame: 'entrance', title: '' },
  },
  {
    path: '/confirm-email',
    name: 'confirm-email',
    // The `robots` value below asks search engines to keep this page out of their results.
    component: () => import('./ConfirmEmailPage.vue'),
    meta: {
      access: 'visitors',
      frame: 'entrance',
      texts: ['pages.confirmEmail'],
      title: 'labels.pageTitle.confirmEmail',
      robots: 'noindex',
    },
  },
]
