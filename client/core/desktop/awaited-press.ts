import { useTimeoutFn } from '@vueuse/core'
import { computed, watch } from 'vue'
import { holdBackDismiss } from '../navigation/back-dismiss.ts'

/** The host tells of a press as soon as it begins; the page sees its end later. */
const LATE_PRESS_MS = 600

/** Whether a press is to become a hotkey. Meanwhile the mouse's back button leaves the page where it is. */
export function useAwaitedPress(isListening: () => boolean) {
  const late = useTimeoutFn(() => {}, LATE_PRESS_MS, { immediate: false })
  watch(isListening, (isOn) => isOn || late.start(), { flush: 'sync' })
  const isAwaited = computed(() => isListening() || late.isPending.value)
  holdBackDismiss(isAwaited)
  return isAwaited
}
