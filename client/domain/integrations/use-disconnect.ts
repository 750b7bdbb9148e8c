import { ref } from 'vue'
import { useI18n } from 'vue-i18n'
import type { IntegrationPlatform } from '../../../shared/integrations.ts'
import { useAuthenticationStore } from '../../core/session/auth-store.ts'
import { useKestovaToast } from '../../core/toast/use-kestova-toast.ts'
import { loadTexts } from '../../i18n/index.ts'
import { disconnectAccount } from './integrations-api.ts'

/** A player's record has one entry for each linked account, such as "epicGamesProfile". */
const isLinked = (user: object, platform: IntegrationPlatform) =>
  Object.entries(user).some(([name, value]) => value && name.toLowerCase() === `${platform}profile`)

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
      if (disconnecting.value) return false
      disconnecting.value = platform
      const texts = loadTexts('toast')
      try {
        await session.changeCurrentUser(
          (userId) => disconnectAccount(platform, userId),
          (user) => !isLinked(user, platform),
        )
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
