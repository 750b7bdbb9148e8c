import { computed } from 'vue'
import { useAuthenticationStore } from '../../core/session/auth-store.ts'
import { mustCreateProfile } from '../../core/session/sign-in-routes.ts'

/** The id of the player who may be shown quests: signed in, and done with signing up. */
export function useQuestPlayer() {
  const session = useAuthenticationStore()
  return computed(() =>
    session.isAuthenticated && !mustCreateProfile(session) ? session.currentUser?.userId : undefined,
  )
}
