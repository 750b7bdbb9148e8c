/*
 * Shows a heart for a moment on each trigger by a signed-in player, and likes the post only if it
 * is not liked yet.
 */
import { useTimeoutFn } from '@vueuse/core'
import { readonly, ref } from 'vue'
import { useGuestGate } from '../../../core/session/guest-gate.ts'

const DURATION_MS = 600

interface LikeBurstOptions {
  liked: () => boolean
  like: () => void
  durationMs?: number
}

/** The heart over a picture that was pressed twice. It never takes a like back. */
export function useLikeBurst({ liked, like, durationMs = DURATION_MS }: LikeBurstOptions) {
  const gate = useGuestGate()
  const visible = ref(false)
  const generation = ref(0)
  const hiding = useTimeoutFn(() => (visible.value = false), durationMs, { immediate: false })

  function trigger() {
    if (!gate.requireSignIn('react')) return
    if (!liked()) like()
    // Rises even while the heart is still visible, when `visible` itself does not change; the
    // start below then begins the full duration anew.
    generation.value++
    visible.value = true
    hiding.start()
  }

  return { visible: readonly(visible), generation: readonly(generation), trigger }
}
