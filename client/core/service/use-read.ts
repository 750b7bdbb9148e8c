import { reactive, ref, shallowRef, watch, type ShallowRef } from 'vue'
import { useAuthenticationStore } from '../session/auth-store.ts'
import { onReconnected } from './connection.ts'
import type { ReadResult } from './page.ts'

export interface Read<Data, Failure extends string = 'error'> {
  /** What the last answer brought. It stays while it is read anew, and when that fails. */
  readonly data: Data | undefined
  readonly status: 'idle' | 'loading' | 'ok' | Failure
  /** Starts over: `data` is empty until the answer comes. */
  load(): Promise<void>
  /** Reads again, while the page goes on showing what it has. */
  refresh(): Promise<void>
  /**
   * Shows at once what a change has answered. A read that is under way may not know of that change, and is repeated.
   */
  put(data: Data): void
}

interface ReadOptions {
  /** What the answer depends on, such as an id. When it changes, `load` runs again. */
  by?: () => unknown
  /** Reads nothing before the first `load`. */
  isLazy?: boolean
}

/**
 * One thing of the service, read for a screen. Only the answer to the newest question counts. It is read anew when
 * another player is signed in, who may see more or less of it, and once the service can be reached again. For a call
 * that rejects, see `settled`.
 */
export function useRead<Data, Failure extends string = 'error'>(
  read: () => Promise<ReadResult<Data, Failure>>,
  { by = () => undefined, isLazy = false }: ReadOptions = {},
): Read<Data, Failure> {
  const session = useAuthenticationStore()
  const data = shallowRef() as ShallowRef<Data | undefined>
  const status = ref<Read<Data, string>['status']>(isLazy ? 'idle' : 'loading')
  let question = 0
  let answered = 0

  async function refresh() {
    const mine = ++question
    const answer = await read()
    if (mine !== question) return
    answered = mine
    if (answer.status === 'error' && status.value === 'ok') return
    data.value = 'data' in answer ? answer.data : undefined
    status.value = answer.status
  }

  async function load() {
    data.value = undefined
    status.value = 'loading'
    await refresh()
  }

  function put(changed: Data) {
    data.value = changed
    status.value = 'ok'
    if (answered !== question) void refresh()
  }

  watch([() => session.currentUser?.userId, by], () => status.value !== 'idle' && load(), { immediate: true })
  onReconnected(() => status.value !== 'idle' && (status.value === 'error' ? load() : refresh()))

  return reactive({ data, status, load, refresh, put }) as Read<Data, Failure>
}
