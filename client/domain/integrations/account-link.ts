/*
 * Carries one attempt to link Discord from the request for a consent page to a fresh read of the
 * player. link() raises isLinking, starts the timer and opens the page; the window's focus, the
 * result event or the timer then leads to settle, and a refusal to fail. isLinking ties these
 * together: it keeps a second attempt out and lets settle ignore a focus that belongs to no
 * attempt.
 */
import { useEventListener, useTimeoutFn } from '@vueuse/core'
import { ref } from 'vue'
import { useI18n } from 'vue-i18n'
import { getBridge } from '../../core/build.ts'
import { useExternalLinks } from '../../core/navigation/external-links.ts'
import { INTEGRATION_RETURNED, readIntegrationReturn } from '../../core/navigation/integration-return.ts'
import { useAuthenticationStore } from '../../core/session/auth-store.ts'
import { useKestovaToast } from '../../core/toast/use-kestova-toast.ts'
import { loadTexts } from '../../i18n/index.ts'
import { connectDiscordAccount } from './integrations-api.ts'

const PATIENCE_MS = 180_000

/**
 * Links the player's Discord account. That happens in the system's browser, or beside this page in a browser, so the
 * player's record is read again when they come back to this window, or when the service sends the result.
 */
export function useDiscordLink() {
  const { t } = useI18n()
  const toast = useKestovaToast()
  const session = useAuthenticationStore()
  const { openSystemBrowser } = useExternalLinks()
  const isLinking = ref(false)

  async function settle() {
    if (!isLinking.value) return
    // The flag falls only after the read, so a screen that stops waiting already has the new
    // record.
    await session.refreshCurrentUser()
    isLinking.value = false
  }
  const patience = useTimeoutFn(settle, PATIENCE_MS, { immediate: false })
  useEventListener(window, 'focus', settle)

  async function fail() {
    isLinking.value = false
    await loadTexts('toast')
    toast.showError(t('toast.discord.error'))
  }

  useEventListener(window, INTEGRATION_RETURNED, (event: Event) => {
    const query = new URLSearchParams(event instanceof CustomEvent ? String(event.detail) : '')
    const result = readIntegrationReturn(Object.fromEntries(query))
    if (result?.platform !== 'discord') return
    if (!result.connected) return void fail()
    // The focus may have ended the waiting before the result came. Raising the flag again lets
    // settle pass its check and read the player once more.
    isLinking.value = true
    void settle()
  })

  async function askForConsent(userId: string) {
    const address = await connectDiscordAccount(userId)
    if (!address) throw new Error('no page to link Discord on')
    const bridge = getBridge()
    if (bridge) await bridge.openExternalAuth(address)
    else openSystemBrowser(address)
  }

  return {
    isLinking,
    async link() {
      const userId = session.currentUser?.userId
      if (!userId || isLinking.value) return
      // Raised before the first await, so a second click returns at once.
      isLinking.value = true
      patience.start()
      await askForConsent(userId).catch(fail)
    },
  }
}
