/*
 * Starts analytics when the configuration has them, and from then on reports page views and who is
 * signed in. If the client opens on a sign-in's return address, the start is put off to the first
 * navigation that has left it, so that nothing is initialized while that address is showing.
 */
import { watch } from 'vue'
import { identifyUser, initAnalytics, trackPageView } from '../analytics/analytics.ts'
import { countDesktopActions } from '../analytics/desktop-events.ts'
import { trackDesktopGuest } from '../analytics/guest-tracking.ts'
import { isSignInReturn } from '../analytics/redaction.ts'
import { useConfig, type AnalyticsConfig } from '../config.ts'
import { useAuthenticationStore } from '../session/auth-store.ts'
import type { AppContext } from '../start.ts'

export default function analytics({ router }: AppContext) {
  const config = useConfig().analytics
  if (!config) return
  if (!isSignInReturn(location.href)) return start(config, router)

  // An address that carries a sign-in's answer is never counted.
  const stop = router.afterEach((to, _from, failure) => {
    if (isSignInReturn(location.href)) return
    stop()
    start(config, router)
    // The hook that `start` adds comes too late for the navigation now ending, so this one is
    // counted here.
    if (!failure) trackPageView(to.fullPath, false)
  })
}

function start(config: AnalyticsConfig, router: AppContext['router']) {
  const store = useAuthenticationStore()
  initAnalytics(config)
  countDesktopActions()
  void trackDesktopGuest(router.isReady())

  router.afterEach((to, from, failure) => {
    // The flag tells that only the query or hash changed: "/feed?a=1" to "/feed?a=2" gives true.
    // The router's start location also has the path "/", so without the check of `matched` a first
    // visit to "/" would give true as well.
    if (!failure) trackPageView(to.fullPath, from.matched.length > 0 && from.path === to.path)
  })
  watch(
    () => {
      // Joined into one text, so that only a change in one of these four values identifies the
      // player again. The sync flush does it within the very assignment, before any event that the
      // following code captures.
      const user = store.currentUser
      return user && [user.userId, user.staff, user.verified, user.displayName].join(' ')
    },
    () => store.currentUser && identifyUser(store.currentUser, store.authenticatedAccount),
    { immediate: true, flush: 'sync' },
  )
}
