/*
 * Reads the friends from the connections service for the current search text, and gives guests an
 * empty list without a request. While a new read is loading, the list before it stays in place; a
 * failed read empties it.
 */
import { refDebounced } from '@vueuse/core'
import { computed, ref } from 'vue'
import { readResult } from '../../../core/service/quiet.ts'
import { useRead } from '../../../core/service/use-read.ts'
import { useAuthenticationStore } from '../../../core/session/auth-store.ts'
import { useConnectionsApi, type Connection, type ConnectionSort } from '../../connections/connections-api.ts'

const DEBOUNCE_MS = 250
/**
 * Only page 0 is read, so a friend beyond the first 50 is found by searching.
 */
const MAX_FRIENDS = 50

/** The player's friends, searched as they type. Guests have none. */
export function useFriends(sort: ConnectionSort) {
  const session = useAuthenticationStore()
  const { getConnections } = useConnectionsApi()
  const search = ref('')
  // Trimmed before the delay, so a space typed at the end starts no new search.
  const searched = refDebounced(
    computed(() => search.value.trim()),
    DEBOUNCE_MS,
  )

  const found = useRead(
    async () =>
      session.isAuthenticated
        ? readResult(getConnections(0, MAX_FRIENDS, searched.value, sort), 'Failed to load the friends to share with:')
        : { status: 'ok' as const, data: { content: [] } },
    { by: () => [session.isAuthenticated, searched.value].join() },
  )
  /** They stay on the screen until others are found. */
  const friends = computed<readonly Connection[]>((before = []) =>
    found.status === 'loading' ? before : (found.data?.content ?? []),
  )

  return { search, searched, found, friends }
}
export type Friends = ReturnType<typeof useFriends>
