import { watch } from 'vue'
import { useAuthenticationStore } from '../../core/session/auth-store.ts'
import { useConnectionStore } from './connection-store.ts'

/** Counts the requests that wait for a player who comes in; the event stream keeps the count from then on. */
export function usePendingRequests() {
  const session = useAuthenticationStore()
  const connections = useConnectionStore()
  watch(
    () => session.currentUser?.userId,
    (userId) => {
      if (userId) void connections.fetchPendingIncomingCount()
    },
    { immediate: true },
  )
}
