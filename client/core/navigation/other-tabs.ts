import { useEventListener } from '@vueuse/core'
import { useRoute, useRouter } from 'vue-router'
import { useAuthenticationStore } from '../session/auth-store.ts'
import { isPublicPage } from '../session/sign-in-routes.ts'
import { readStoredAccountId, tellsOfSignOut } from '../session/stored-session.ts'

/**
 * All tabs of a browser have one player. A sign-out in one ends the session in all. Once another player has signed in
 * elsewhere, what stands here is not theirs: the page begins anew as soon as it is seen. So does one from before a
 * sign-in or a sign-out to which the player goes back.
 */
export function useOtherTabs() {
  const store = useAuthenticationStore()
  const route = useRoute()
  const router = useRouter()

  // Before the first page stands, and while somebody signs in here, nobody knows yet who is signed in.
  const isKnown = () => route.name !== undefined && route.name !== 'authorize'
  const isOfAnother = () => isKnown() && readStoredAccountId() !== store.authenticatedAccount?.accountId
  const check = () => !document.hidden && readStoredAccountId() && isOfAnother() && location.reload()

  // What this tab holds of an ended session, it would write back into the storage of all.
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
