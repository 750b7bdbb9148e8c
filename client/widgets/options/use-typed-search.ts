import { useTimeoutFn } from '@vueuse/core'
import { ref, shallowRef } from 'vue'

const PAUSE_MS = 300

/** Searches for the typed text after a pause. Only the answer to the latest text is used. */
export function useTypedSearch<Found>(find: (text: string) => Promise<readonly Found[]>, pauseMs = PAUSE_MS) {
  const answer = shallowRef<{ readonly text: string; readonly found: readonly Found[] }>()
  const state = ref<'idle' | 'loading' | 'error'>('idle')
  let latest = 0

  async function searchNow(text: string) {
    const me = ++latest
    state.value = 'loading'
    const found = await find(text).catch(() => undefined)
    if (me !== latest) return
    answer.value = found && { text, found }
    state.value = found ? 'idle' : 'error'
  }
  const pause = useTimeoutFn(searchNow, pauseMs, { immediate: false })

  /** Ignores the search that is running, and keeps the last answer. */
  function stop() {
    pause.stop()
    latest += 1
    state.value = 'idle'
  }

  function search(text: string) {
    stop()
    if (answer.value?.text === text) return
    state.value = 'loading'
    pause.start(text)
  }

  function clear() {
    stop()
    answer.value = undefined
  }

  return { answer, state, search, searchNow, stop, clear }
}
