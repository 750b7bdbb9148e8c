/*
 * Condenses after 2.5 seconds without input, counted from setup on, and expands again at the next
 * sign of use.
 */
import { useEventListener, useTimeoutFn } from '@vueuse/core'
import { readonly, ref } from 'vue'

const IDLE_MS = 2500
const SIGNS_OF_USE = ['scroll', 'pointerdown', 'touchstart', 'keydown', 'wheel'] as const

/** True once nobody has touched the page for a moment. */
export function useCondensedAfterIdle() {
  const condensed = ref(false)
  const idle = useTimeoutFn(() => (condensed.value = true), IDLE_MS)

  function restart() {
    condensed.value = false
    idle.start()
  }
  // Scroll events of inner elements don't bubble; capturing catches them too.
  useEventListener(window, [...SIGNS_OF_USE], restart, { capture: true, passive: true })
  return readonly(condensed)
}
