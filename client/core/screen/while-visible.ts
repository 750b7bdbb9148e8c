import { useDocumentVisibility, useIntervalFn } from '@vueuse/core'
import { watch } from 'vue'

/** Repeats something while somebody looks at the page, and at once when they come back to it. Ends with its scope. */
export function useWhileVisible(repeat: () => unknown, everyMs: number) {
  const visibility = useDocumentVisibility()
  const repeatIfSeen = () => visibility.value === 'visible' && repeat()
  useIntervalFn(repeatIfSeen, everyMs)
  watch(visibility, repeatIfSeen)
}
