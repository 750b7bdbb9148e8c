import { onScopeDispose, readonly, ref } from 'vue'

const IDLE_MS = 2500
const SIGNS_OF_USE = ['scroll', 'pointerdown', 'touchstart', 'keydown', 'wheel'] as const

/** True once nobody has touched the page for a moment. */
export function useCondensedAfterIdle() {
  const condensed = ref(false)
  let timer: ReturnType<typeof setTimeout>

  function restart() {
    condensed.value = false
    clearTimeout(timer)
    timer = setTimeout(() => (condensed.value = true), IDLE_MS)
  }

  const options = { capture: true, passive: true }
  for (const sign of SIGNS_OF_USE) window.addEventListener(sign, restart, options)
  restart()
  onScopeDispose(() => {
    clearTimeout(timer)
    for (const sign of SIGNS_OF_USE) window.removeEventListener(sign, restart, options)
  })
  return readonly(condensed)
}
