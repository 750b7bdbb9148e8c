import { useMediaQuery } from '@vueuse/core'
import { computed, ref } from 'vue'

const HIDDEN =
  'pointer-events-none opacity-0 has-focus-visible:pointer-events-auto has-focus-visible:opacity-100 has-aria-expanded:pointer-events-auto has-aria-expanded:opacity-100'
const WITH_THE_POINTER = 'group-hover/stage:pointer-events-auto group-hover/stage:opacity-100'

/**
 * The controls over a clip come with the mouse; on touch screens a tap brings and hides them. The clip is their
 * `group/stage`.
 */
export function useControlsVisibility() {
  const isFinePointer = useMediaQuery('(pointer: fine)')
  const isTapped = ref(false)
  return {
    isFinePointer,
    toggleByTap: () => (isTapped.value = !isTapped.value),
    visibility: computed(() => (isFinePointer.value ? [HIDDEN, WITH_THE_POINTER] : isTapped.value ? [] : [HIDDEN])),
  }
}
