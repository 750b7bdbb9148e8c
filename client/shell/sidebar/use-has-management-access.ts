import { useEventListener } from '@vueuse/core'
import { computed, watch } from 'vue'
import { api, authJsonConfig } from '../../core/service/http.ts'
import { useManagementAccess } from '../../core/service/management-access.ts'
import { useAuthenticationStore } from '../../core/session/auth-store.ts'

/** Asks again for every new sign-in, and when the phone app comes back. */
export function useHasManagementAccess() {
  const session = useAuthenticationStore()
  const { hasManagementAccess, refresh } = useManagementAccess(() => api.get('/api/management', authJsonConfig()))
  const check = () => {
    if (session.isAuthenticated) void refresh()
  }

  watch(() => session.token, check, { immediate: true })
  useEventListener(document, 'resume', check)
  return computed(() => session.isAuthenticated && hasManagementAccess.value)
}
