import { isNative } from '../build.ts'
import { failureText } from '../service/http.ts'
import type { TokenRefresh } from './refresh.ts'
import type { SessionState } from './state.ts'
import { readSession } from './stored-session.ts'
import { webSignIn, type WebUser } from './web-sign-in.ts'

interface Collaborators {
  refresh: TokenRefresh
  clearStore(): void
  expireSession(): void
}

/** Brings back the session of an earlier visit. Answers whether one can be used. */
export function createRestore(session: SessionState, { refresh, clearStore, expireSession }: Collaborators) {
  let isRunning = false

  async function loadFromStorage() {
    try {
      const stored = await readSession()
      if (!stored) return
      session.token.value = stored.token
      session.refreshToken.value = stored.refreshToken
      session.tokenExpiry.value = stored.tokenExpiry
      session.authenticatedAccount.value = stored.authenticatedAccount
      if (stored.currentUser) {
        session.currentUser.value = stored.currentUser
        session.needsUserCreation.value = false
        session.checkOnboardingCompletion(stored.currentUser)
      }
      // The host learns who is there even when the service cannot be reached.
      await session.save()
    } catch (error) {
      console.error('Failed to load auth state from localStorage:', failureText(error))
      clearStore()
    }
  }

  function takeWebUser({ token, account }: WebUser) {
    session.token.value = token
    session.authenticatedAccount.value = account
    void session.save()
  }

  async function restoreOnWeb(): Promise<boolean> {
    await webSignIn.onRenewed((user) => {
      if (session.isAuthenticated.value) takeWebUser(user)
    })
    const user = await webSignIn.currentUser()
    if (!user) return false
    takeWebUser(user)
    const { found, status, error } = await session.readUser()
    if (status === 401) return restoreAfterRefusal()
    if (found) await session.save()
    else if (status !== 404) console.warn('Failed to fetch user from API:', failureText(error))
    return true
  }

  function endDeadSession(message: string): boolean {
    console.warn(message)
    expireSession()
    return false
  }

  /** The service refuses the stored token; a new one may still be had. */
  async function restoreAfterRefusal(): Promise<boolean> {
    console.log('Got 401 on init, attempting token refresh...')
    const result = await refresh.refreshAccessToken()
    if (result === 'invalid_grant') return endDeadSession('Refresh token dead after 401, clearing store')
    if (result === 'refreshed') {
      const { found, status, error } = await session.readUser()
      if (found) await session.save()
      else if (status !== 404) console.warn('Failed to fetch user after token refresh:', failureText(error))
    }
    refresh.setupTokenRefreshTimer()
    return true
  }

  async function restore(): Promise<boolean> {
    if (!isNative() && (await restoreOnWeb())) return true
    await loadFromStorage()
    if (!session.isAuthenticated.value) return false

    refresh.setupTokenRefreshTimer()
    const canRefresh = isNative() ? session.refreshToken.value !== '' : true
    if (isNative() && canRefresh && session.isTokenExpired()) {
      console.log('Stored token expired/near-expiry, refreshing on init...')
      if ((await refresh.refreshAccessToken()) === 'invalid_grant') {
        return endDeadSession('Refresh token dead on init, clearing store')
      }
    }

    const { found, status, error } = await session.readUser()
    if (status === 401 && canRefresh) return restoreAfterRefusal()
    if (found) await session.save()
    else if (status !== 404) console.warn('Failed to fetch user profile:', failureText(error))
    refresh.setupTokenRefreshTimer()
    return session.isAuthenticated.value
  }

  /** Restores once; later calls get the same answer. */
  function initializeAuth(): Promise<boolean> {
    session.restored.value ??= (async () => {
      isRunning = true
      try {
        return await restore()
      } catch (error) {
        console.error('Error initializing auth:', failureText(error))
        clearStore()
        return false
      } finally {
        isRunning = false
      }
    })()
    return session.restored.value
  }

  return { initializeAuth, loadFromStorage, isAuthInitializing: () => isRunning }
}
