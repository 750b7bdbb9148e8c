import { watchEffect } from 'vue'
import { getAppI18n } from '../../i18n/index.ts'
import { useAuthenticationStore } from './auth-store.ts'
import { useUsersApi } from './users-api.ts'

/** The service writes to players in the language that they read here. */
export function useStoredLocale() {
  const store = useAuthenticationStore()
  const { locale } = getAppI18n().global
  const sending = new Set<string>()

  watchEffect(async () => {
    const user = store.currentUser
    const wanted = locale.value
    if (!store.isAuthenticated || !user || user.locale === wanted) return
    const pair = `${user.userId} ${wanted}`
    if (sending.has(pair)) return
    sending.add(pair)
    try {
      await useUsersApi().updateUserLocale(wanted)
      if (store.currentUser?.userId === user.userId) store.currentUser.locale = wanted
    } catch {
      // The next start tries again.
    } finally {
      sending.delete(pair)
    }
  })
}
