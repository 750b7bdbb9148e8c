import { computed, readonly, ref } from 'vue'
import { replaysOneTimePrompts } from '../one-time-prompts.ts'
import { useAuthenticationStore } from '../session/auth-store.ts'
import { onTelemetry } from './capture-actions.ts'

const PRESENTED_KEY = 'kestova.firstClipNudge.shown'
const CLIP_ACTIONS = new Set(['clip', 'auto_clip'])

const waiting = ref(false)
const presented = ref(false)
let wasPresented = false

const isDone = () => !replaysOneTimePrompts() && (wasPresented || sessionStorage.getItem(PRESENTED_KEY) === '1')

/** From now on a guest's first saved clip asks for the nudge. */
export function watchFirstClip() {
  const store = useAuthenticationStore()
  return onTelemetry(({ action, outcome }) => {
    if (CLIP_ACTIONS.has(action) && outcome === 'saved' && store.isGuest && !isDone()) waiting.value = true
  })
}

/** Tells a guest, once a visit, what an account does for the clip just saved. */
export function useFirstClipNudge() {
  const store = useAuthenticationStore()
  return {
    waiting: readonly(waiting),
    shown: computed(() => presented.value && store.isGuest),
    present() {
      waiting.value = false
      if (!store.isGuest) return
      wasPresented = true
      sessionStorage.setItem(PRESENTED_KEY, '1')
      presented.value = true
    },
    dismiss() {
      waiting.value = false
      presented.value = false
    },
  }
}
