import { ref } from 'vue'
import { useI18n } from 'vue-i18n'
import type { IntegrationPlatform } from '../../../shared/integrations.ts'
import { useAuthenticationStore } from '../../core/session/auth-store.ts'
import { useKestovaToast } from '../../core/toast/use-kestova-toast.ts'
import { loadTexts } from '../../i18n/index.ts'
import { disconnectAccount } from './integrations-api.ts'

/** Ends the link to an account on another platform. */
export function useIntegrationDisconnect() {
  const { t } = useI18n()
  const toast = useKestovaToast()
  const session = useAuthenticationStore()
  const disconnecting = ref<IntegrationPlatform>()

  return {
    disconnecting,
    /** Answers whether the link is gone; the player's record knows it then. */
    async disconnect(platform: IntegrationPlatform): Promise<boolean> {
      const userId = session.currentUser?.userId
      if (!userId || disconnecting.value) return false
      disconnecting.value = platform
      const texts = loadTexts('toast')
      try {
        session.setCurrentUser(await disconnectAccount(platform, userId))
        await texts
        toast.showSuccess(t(`toast.${platform}.disconnected`))
        return true
      } catch {
        await texts
        toast.showError(t(`toast.${platform}.error`))
        return false
      } finally {
        disconnecting.value = undefined
      }
    },
  }
}
