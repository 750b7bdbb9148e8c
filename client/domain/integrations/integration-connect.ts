import { reactive, ref } from 'vue'
import { useI18n } from 'vue-i18n'
import type { IntegrationPlatform } from '../../../shared/integrations.ts'
import { getBridge, getPhone } from '../../core/build.ts'
import { useExternalLinks } from '../../core/navigation/external-links.ts'
import {
  INTEGRATION_RETURNED,
  integrationErrorKey,
  readIntegrationReturn,
  type IntegrationReturn,
} from '../../core/navigation/integration-return.ts'
import type { CurrentUser } from '../../core/session/account.ts'
import { useAuthenticationStore } from '../../core/session/auth-store.ts'
import { useKestovaToast } from '../../core/toast/use-kestova-toast.ts'
import { loadTexts } from '../../i18n/index.ts'
import { connectAccount, reconnectTwitchAccount } from './integrations-api.ts'

const PATIENCE_MS = 180_000
const LINKED_BY_OTHER = 'account_already_linked'

const resultIn = (query = '') => readIntegrationReturn(Object.fromEntries(new URLSearchParams(query)))

interface Options {
  /** The player's record was read again, with the new link where there is one. */
  onUserRefreshed?: (user: CurrentUser) => unknown
  /** A browser leaves this page for the platform's. Pages with unsaved drafts ask about these before they let it go. */
  leavePage?: (go: () => void) => unknown
}

/** Functions that end the waiting for a platform. A new attempt ends that of the last one, on whichever screen it was. */
const waits = new Map<IntegrationPlatform, () => void>()

/**
 * Links the player's accounts on other platforms. The player agrees to it on the platform's own page: in the system's
 * browser, above the phone app, or in place of this page.
 */
export function useIntegrationConnect({ onUserRefreshed, leavePage = (go) => go() }: Options = {}) {
  const { t, te } = useI18n()
  const toast = useKestovaToast()
  const session = useAuthenticationStore()
  const { openExternalLink } = useExternalLinks()
  /** The platforms whose link is under way. */
  const linking = reactive(new Set<IntegrationPlatform>())
  const alreadyLinkedVisible = ref(false)
  const alreadyLinkedUsername = ref<string>()

  async function refreshUser() {
    if ((await session.refreshCurrentUser()) && session.currentUser) await onUserRefreshed?.(session.currentUser)
  }

  function showAlreadyLinked(name?: string) {
    alreadyLinkedUsername.value = name
    alreadyLinkedVisible.value = true
  }

  async function tellFailure(platform: IntegrationPlatform, code?: string) {
    await loadTexts('toast')
    const known = code && integrationErrorKey(platform, code, te)
    toast.showError(known ? t(known) : (code ?? t(`toast.${platform}.error`)))
  }

  async function takeResult(platform: IntegrationPlatform, result: IntegrationReturn | undefined) {
    if (result?.connected) await refreshUser()
    else if (result?.error === LINKED_BY_OTHER) showAlreadyLinked(result.linkedUsername)
    else await tellFailure(platform, result?.error)
    linking.delete(platform)
  }

  /** Waits until the player has returned and the service has sent the result, in either order. */
  function waitForReturn(platform: IntegrationPlatform) {
    waits.get(platform)?.()
    const wait = new AbortController()
    const { signal } = wait
    let isRefreshed = false

    async function settle() {
      isRefreshed = true
      await refreshUser()
      linking.delete(platform)
    }
    function end() {
      wait.abort()
      clearTimeout(patience)
      waits.delete(platform)
    }
    const patience = setTimeout(() => {
      end()
      if (isRefreshed) linking.delete(platform)
      else void settle()
    }, PATIENCE_MS)
    waits.set(platform, end)

    window.addEventListener('focus', settle, { once: true, signal })
    const takeReturn = (event: Event) => {
      const result = resultIn(event instanceof CustomEvent ? String(event.detail) : '')
      if (result?.platform !== platform) return
      end()
      void takeResult(platform, result)
    }
    window.addEventListener(INTEGRATION_RETURNED, takeReturn, { signal })
    return end
  }

  async function openConsent(platform: IntegrationPlatform, address: string) {
    const bridge = getBridge()
    if (!bridge && !getPhone()) {
      linking.delete(platform)
      leavePage(() => location.assign(address))
      return
    }
    const end = waitForReturn(platform)
    if (bridge) return bridge.openExternalAuth(address)
    window.pendingAuthCallback = (link) => {
      end()
      void takeResult(platform, resultIn(link.split('?')[1]))
    }
    openExternalLink(address)
  }

  async function start(platform: IntegrationPlatform, ask: (userId: string) => Promise<string | undefined>) {
    const userId = session.currentUser?.userId
    if (!userId || linking.has(platform)) return
    linking.add(platform)
    try {
      const address = await ask(userId)
      if (address) await openConsent(platform, address)
      else linking.delete(platform)
    } catch {
      waits.get(platform)?.()
      linking.delete(platform)
      await tellFailure(platform)
    }
  }

  return {
    isLinking: (platform: IntegrationPlatform) => linking.has(platform),
    connect: (platform: IntegrationPlatform) => start(platform, (userId) => connectAccount(platform, userId)),
    /** Asks Twitch anew, for what an older link does not allow. */
    reconnectTwitch: () => start('twitch', reconnectTwitchAccount),
    alreadyLinkedVisible,
    alreadyLinkedUsername,
    showAlreadyLinked,
  }
}
