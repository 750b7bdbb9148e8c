/*
 * Serves the profile page under a player's name and turns two addresses without a name into
 * redirects. Their guard takes the name from the signed-in account and sends the browser on to
 * `user-profile`, so neither shows a page of its own.
 */
import type { LocationQuery, NavigationGuard, RouteLocationNormalized } from 'vue-router'
import type { AppRoute } from '../../core/navigation/route-meta.ts'
import { nothing } from '../../core/navigation/settings-routes.ts'
import { useAuthenticationStore } from '../../core/session/auth-store.ts'

const ownProfile =
  (query: (to: RouteLocationNormalized) => LocationQuery, replace: boolean): NavigationGuard =>
  (to) => {
    const displayName = useAuthenticationStore().currentUser?.displayName
    // A profile address can't be built without a display name, so the feed is the fallback. For a
    // player called Ada, `/dashboard/playlists-reviews` becomes `/profile/Ada?tab=ratings`.
    return displayName
      ? { name: 'user-profile', params: { displayName }, query: query(to), replace }
      : { name: 'feed', replace }
  }

export const profileRoutes: readonly AppRoute[] = [
  {
    path: '/profile/:displayName',
    name: 'user-profile',
    component: () => import('./ProfilePage.vue'),
    meta: {
      access: 'anyone',
      texts: ['pages.profile', 'social', 'follows', 'blocking', 'toast', 'achievements'],
      backLabel: 'profile',
      title: 'labels.profile',
    },
  },
  {
    path: '/profile',
    name: 'my-profile',
    component: nothing,
    meta: { access: 'account', title: '' },
    beforeEnter: ownProfile((to) => to.query, false),
  },
  {
    path: '/dashboard/playlists-reviews',
    component: nothing,
    meta: { access: 'account', title: '' },
    beforeEnter: ownProfile(() => ({ tab: 'ratings' }), true),
  },
]
