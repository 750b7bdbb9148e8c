import { watchDebounced } from '@vueuse/core'
import { ref, shallowRef, watch } from 'vue'
import { readResult } from '../../../core/service/quiet.ts'
import { useAuthenticationStore } from '../../../core/session/auth-store.ts'
import { useConnectionsApi, type Connection, type ConnectionSort } from '../../connections/connections-api.ts'

const DEBOUNCE_MS = 250
const MAX_FRIENDS = 50

/** The player's friends, searched as they type. Guests have none. */
export function useFriends(sort: ConnectionSort) {
  const session = useAuthenticationStore()
  const api = useConnectionsApi()
  const search = ref('')
  const friends = shallowRef<readonly Connection[]>([])
  /** What `friends` were found by. */
  const foundBy = ref('')
  const state = ref<'loading' | 'done' | 'error'>('loading')
  let question = 0

  async function load() {
    question += 1
    const asked = question
    const text = search.value.trim()
    state.value = 'loading'
    const answer = session.isAuthenticated
      ? await readResult(api.getConnections(0, MAX_FRIENDS, text, sort), 'Failed to load the friends to share with:')
      : { status: 'ok' as const, data: { content: [] } }
    if (asked !== question) return
    state.value = answer.status === 'ok' ? 'done' : 'error'
    friends.value = answer.status === 'ok' ? answer.data.content : []
    foundBy.value = text
  }

  watchDebounced(() => search.value.trim(), load, { debounce: DEBOUNCE_MS })
  watch(() => session.isAuthenticated, load, { immediate: true })

  return { search, friends, foundBy, state, load }
}
export type Friends = ReturnType<typeof useFriends>
