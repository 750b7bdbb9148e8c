import { refDebounced, useActiveElement } from '@vueuse/core'
import { computed } from 'vue'
import { takesText } from '../screen/text-entry.ts'

/** After leaving a field, the player is probably about to press a button, and still counts as typing for this time. */
const ON_THE_WAY_MS = 1000

/** Whether the player is writing something, or was a moment ago. */
export function useTyping() {
  const element = useActiveElement()
  const isInField = computed(() => takesText(element.value ?? null))
  const wasInField = refDebounced(isInField, ON_THE_WAY_MS)
  return computed(() => isInField.value || wasInField.value)
}
