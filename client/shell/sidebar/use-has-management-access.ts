import { useEventListener } from '@vueuse/core'
import { watch } from 'vue'
import { useManagementAccess } from '../../core/service/management-access.ts'
import { useAuthenticationStore } from '../../core/session/auth-store.ts'

/** Asks again for every new sign-in, and when the phone app comes back. */
export function useHasManagementAccess() {
  const session = useAuthenticationStore()
  const { hasManagementAccess, recheck } = useManagementAccess()
  const check = () => recheck(session.isAuthenticated)

  watch(() => [session.isAuthenticated, session.token], check, { immediate: true })
  useEventListener(document, 'resume', check)
  return hasManagementAccess
}
