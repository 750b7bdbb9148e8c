import { refDebounced, useActiveElement } from '@vueuse/core'
import { computed } from 'vue'

const TEXT_FIELD =
  'textarea, [contenteditable="true"], input:not([type="button"], [type="checkbox"], [type="radio"], [type="range"])'
/** Whoever leaves a field is on the way to a button. */
const ON_THE_WAY_MS = 1000

/** Whether the player is writing something, or was a moment ago. */
export function useTyping() {
  const element = useActiveElement()
  const isInField = computed(() => element.value?.matches(TEXT_FIELD) ?? false)
  const wasInField = refDebounced(isInField, ON_THE_WAY_MS)
  return computed(() => isInField.value || wasInField.value)
}
