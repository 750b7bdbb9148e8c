/*
 * Reads the neighbouring paths that vue-router keeps in window.history.state, once at the call and
 * again after each navigation until the scope ends.
 */
import { onScopeDispose, ref } from 'vue'
import { useRouter } from 'vue-router'

const pathIn = (state: unknown, name: 'back' | 'forward'): string | undefined => {
  // The state may be null, and so may a neighbour at either end; both become undefined.
  const path = (state as Readonly<Record<string, unknown>> | null)?.[name]
  return typeof path === 'string' && path !== '' ? path : undefined
}

/** The pages before and after this one in the window's history. */
export function useHistoryNeighbours() {
  const back = ref<string>()
  const forward = ref<string>()

  function read() {
    back.value = pathIn(window.history.state, 'back')
    forward.value = pathIn(window.history.state, 'forward')
  }

  read()
  onScopeDispose(useRouter().afterEach(read))
  return { back, forward }
}
