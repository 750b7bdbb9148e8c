import { useAuthenticationStore } from '../session/auth-store.ts'

/**
 * Where a page with nothing to show leads: to the feed or, for visitors who would have to sign in for it, to Explore.
 */
export function useWayOn() {
  const { isAuthenticated, isGuest } = useAuthenticationStore()
  return isAuthenticated || isGuest ? '/feed' : '/explore'
}
