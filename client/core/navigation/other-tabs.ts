import { useEventListener } from '@vueuse/core'
import { useRoute, useRouter } from 'vue-router'
import { useAuthenticationStore } from '../session/auth-store.ts'
import { isPublicPage } from '../session/sign-in-routes.ts'
import { readStoredAccountId, tellsOfSignOut } from '../session/stored-session.ts'

/**
 * All tabs of a browser share one session. A sign-out in one tab ends it in all. When another player has signed in in
 * another tab, this page still shows the first one's data, so it is reloaded as soon as it is visible. The same happens
 * when the player goes back to a page from before a sign-in or sign-out.
 */
export function useOtherTabs() {
  const store = useAuthenticationStore()
  const route = useRoute()
  const router = useRouter()

  // False before the first page, and during a sign-in: who is signed in isn't known yet.
  const isKnown = () => route.name !== undefined && route.name !== 'authorize'
  const isOfAnother = () => isKnown() && readStoredAccountId() !== store.authenticatedAccount?.accountId
  const check = () => !document.hidden && readStoredAccountId() && isOfAnother() && location.reload()

  // Clears this tab's state at once. Otherwise, it would write the ended session back into the shared storage.
  function endSession() {
    store.clearStore()
    if (!isPublicPage(route.meta, false) || route.name === 'create-profile') router.replace('/').catch(() => {})
  }

  useEventListener(window, 'storage', (event) =>
    store.isAuthenticated && tellsOfSignOut(event) ? endSession() : check(),
  )
  useEventListener(document, 'visibilitychange', check)
  useEventListener(window, 'pageshow', ({ persisted }) => persisted && isOfAnother() && location.reload())
}
