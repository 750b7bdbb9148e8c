import { ref } from 'vue'
import { useI18n } from 'vue-i18n'
import { isRateLimited } from '../../../core/service/http.ts'
import { useUsersApi } from '../../../core/session/users-api.ts'
import { useKestovaToast } from '../../../core/toast/use-kestova-toast.ts'

/** Sends players the desktop program's address, to be opened on their PC. */
export function useDownloadEmail() {
  const { t } = useI18n()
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
      if (state.value === 'idle') useKestovaToast().showError(t('postFlow.empty.emailFailed'))
    }
  }

  return { state, send }
}
