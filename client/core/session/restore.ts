import { isNative } from '../build.ts'
import { failureText } from '../service/http.ts'
import type { CurrentUser } from './account.ts'
import type { TokenRefresh } from './refresh.ts'
import type { SessionState } from './state.ts'
import { hasSignedOut, readSession, readStoredUser } from './stored-session.ts'
import { webSignIn, type WebUser } from './web-sign-in.ts'

/** How long the first page waits for a service or a keyring that doesn't answer. */
const PATIENCE_MS = 1500

interface Collaborators {
  refresh: TokenRefresh
  clearStore(): void
  expireSession(): Promise<void>
}

/** Brings back the session of an earlier visit. */
export function createRestore(session: SessionState, { refresh, clearStore, expireSession }: Collaborators) {
  let isRunning = false
  let showFirstPage: (() => void) | undefined
  const startPatience = () => setTimeout(() => showFirstPage?.(), PATIENCE_MS)

  function takeStoredUser(user: CurrentUser | undefined) {
    if (!user) return false
    session.currentUser.value = user
    session.needsUserCreation.value = false
    session.checkOnboardingCompletion(user)
    return true
  }

  async function loadFromStorage() {
    const generation = session.authGeneration.value
    const isCurrent = () => generation === session.authGeneration.value
    try {
      const stored = await readSession()
      // Somebody may have signed in, or out, while a keyring asked for its password.
      if (!stored || session.isAuthenticated.value || !isCurrent()) return
      session.token.value = stored.token
      session.refreshToken.value = stored.refreshToken
      session.tokenExpiry.value = stored.tokenExpiry
      session.authenticatedAccount.value = stored.authenticatedAccount
      if (takeStoredUser(stored.currentUser)) showFirstPage?.()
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

  /** Answers whether the sign-in library knows somebody. */
  async function restoreOnWeb(): Promise<boolean> {
    await webSignIn.onRenewed((user) => {
      if (session.isAuthenticated.value && session.isOwnAccount(user.account)) takeWebUser(user)
    })
    // At the moment of the sign-out, another tab may have been renewing the session, and stored it once more.
    if (hasSignedOut()) await webSignIn.forget()
    const user = await webSignIn.currentUser()
    startPatience() // not before: a library that loads slowly must not send a player to sign in again
    if (!user) return false
    // It may even have done so after somebody else had signed in, whose own session is stored here, too.
    const newest = (await readSession())?.authenticatedAccount
    if (newest && newest.accountId !== user.account.accountId) {
      await webSignIn.forget(user.token)
      return false
    }
    takeWebUser(user)
    takeStoredUser(readStoredUser())
    if ((await readUser('Failed to fetch user from API:')) === 401) await restoreAfterRefusal()
    return true
  }

  /** Answers with which status the service refuses the session, if it does. */
  async function readUser(warning: string): Promise<number | undefined> {
    const { found, status, error, isGone } = await session.readUser()
    if (found) await session.save()
    else if (isGone) await endDeadSession('The account has been deleted, clearing store')
    else if (error && status !== 401 && status !== 404) console.warn(warning, failureText(error))
    return status
  }

  async function endDeadSession(message: string) {
    console.warn(message)
    // A page's own call may have met the dead session first.
    if (session.isAuthenticated.value) await expireSession()
  }

  /** The service refuses the stored token; a new one may still be had. */
  async function restoreAfterRefusal() {
    console.log('Got 401 on init, attempting token refresh...')
    const result = await refresh.refreshAccessToken()
    // In a browser, the player goes on as a visitor, as much of the site needs no account.
    const isDead = result === 'invalid_grant' || (result === 'no_token' && !isNative())
    if (isDead) return endDeadSession('Refresh token dead after 401, clearing store')
    if (result === 'refreshed') await readUser('Failed to fetch user after token refresh:')
    refresh.setupTokenRefreshTimer()
  }

  async function restore() {
    if (isNative()) startPatience()
    else if (await restoreOnWeb()) return
    await loadFromStorage()
    if (!session.isAuthenticated.value) return

    refresh.setupTokenRefreshTimer()
    const canRefresh = isNative() ? session.refreshToken.value !== '' : true
    if (isNative() && canRefresh && session.isTokenExpired()) {
      console.log('Stored token expired/near-expiry, refreshing on init...')
      if ((await refresh.refreshAccessToken()) === 'invalid_grant') {
        return endDeadSession('Refresh token dead on init, clearing store')
      }
    }

    const status = await readUser('Failed to fetch user profile:')
    if (status === 401 && canRefresh) return restoreAfterRefusal()
    refresh.setupTokenRefreshTimer()
  }

  /**
   * Restores once; later calls get the same answer, which is whether somebody is signed in. For a player who is known
   * from the last visit it comes at once, and the service is asked while the first page shows.
   */
  function initializeAuth(): Promise<boolean> {
    session.restored.value ??= (async () => {
      isRunning = true
      const firstPage = new Promise<void>((show) => (showFirstPage = show))
      const restored = restore().catch((error: unknown) => {
        console.error('Error initializing auth:', failureText(error))
        clearStore()
      })
      await Promise.race([restored, firstPage])
      isRunning = false
      return session.isAuthenticated.value
    })()
    return session.restored.value
  }

  return { initializeAuth, loadFromStorage, isAuthInitializing: () => isRunning }
}
