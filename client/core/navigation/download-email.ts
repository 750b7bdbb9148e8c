import { ref } from 'vue'
import { isRateLimited } from '../service/http.ts'
import { useUsersApi } from '../session/users-api.ts'
import { useKestovaToast } from '../toast/use-kestova-toast.ts'

/** Sends players the desktop program's address, to be opened on their PC; `failure` says that it did not go out. */
export function useDownloadEmail(failure: () => string) {
  const state = ref<'idle' | 'sending' | 'sent'>('idle')

  async function send() {
    if (state.value !== 'idle') return
    state.value = 'sending'
    try {
      await useUsersApi().sendDesktopDownloadEmail()
      state.value = 'sent'
    } catch (error) {
      // Who asks too often has the mail already.
      state.value = isRateLimited(error) ? 'sent' : 'idle'
      if (state.value === 'idle') useKestovaToast().showError(failure())
    }
  }

  return { state, send }
}
