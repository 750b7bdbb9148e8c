import { computed } from 'vue'
import { useI18n } from 'vue-i18n'
import { useAuthenticationStore } from '../../core/session/auth-store.ts'
import { useKestovaToast } from '../../core/toast/use-kestova-toast.ts'

/** Whether clips that friends share come to this PC by themselves. The service keeps it with the account. */
export function useAutoDownload() {
  const { t } = useI18n()
  const toast = useKestovaToast()
  const session = useAuthenticationStore()

  return {
    isOn: computed(() => session.currentUser?.autoDownloadSharedDesktop ?? false),
    async save(autoDownloadSharedDesktop: boolean) {
      try {
        await session.updateCurrentUser({ autoDownloadSharedDesktop })
      } catch {
        toast.showError(t('pages.captures.cloudChoices.downloadFailed'))
      }
    },
  }
}
