/*
 * Hands the logout to `leaveDrafts`; once it runs, `signingOut` turns a second call away, and even
 * a failed logout resets it.
 */
import { ref } from 'vue'
import { leaveDrafts } from '../navigation/draft-guard.ts'
import { useAuthenticationStore } from './auth-store.ts'

export function useSignOut() {
  const session = useAuthenticationStore()
  const signingOut = ref(false)

  async function end() {
    if (signingOut.value) return
    signingOut.value = true
    try {
      await session.logout()
    } finally {
      signingOut.value = false
    }
  }

  return { signingOut, signOut: () => leaveDrafts(end) }
}
