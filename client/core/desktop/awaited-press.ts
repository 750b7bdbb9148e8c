import { useTimeoutFn } from '@vueuse/core'
import { computed, watch } from 'vue'
import { holdBackDismiss } from '../navigation/back-dismiss.ts'

/** The host reports a press when it begins, but the page receives its events when it ends, up to this much later. */
const LATE_PRESS_MS = 600

/** Whether a press is to become a hotkey. Meanwhile the mouse's back button leaves the page where it is. */
export function useAwaitedPress(isListening: () => boolean) {
  const late = useTimeoutFn(() => {}, LATE_PRESS_MS, { immediate: false })
  watch(isListening, (isOn) => isOn || late.start(), { flush: 'sync' })
  const isAwaited = computed(() => isListening() || late.isPending.value)
  holdBackDismiss(isAwaited)
  return isAwaited
}
