/*
 * Holds the session together: restoring, token refresh and native sign-in work on the same state
 * object, and the functions here decide what follows from their results. A sign-in ends in
 * `enterApp` or, in a browser, in `handleOAuthCallback`; both read the player's record and save
 * the session. `clearStore` empties the state when a session expires or the player signs out. It
 * also raises `authGeneration`, by which work begun earlier can tell that its session is gone.
 * Requests reach the session through the functions given to `connectSession`, which lead a refused
 * token back to `reauthenticate`.
 */
import { useTimeoutPoll } from '@vueuse/core'
import { defineStore } from 'pinia'
import { computed, watch } from 'vue'
import type { PlayerChanges } from '../../../shared/service/account.ts'
import { appTranslate, currentLocale } from '../../i18n/index.ts'
import { resetAnalytics } from '../analytics/analytics.ts'
import { getBridge, getPhone, isDesktop, isNative, isPhone } from '../build.ts'
import { useConfig } from '../config.ts'
import { hasUnsaved, leaveToSignIn } from '../navigation/draft-guard.ts'
import { openPhoneBrowser } from '../phone/browser.ts'
import { connectSession, failureText } from '../service/http.ts'
import { isAnswerLost } from '../service/quiet.ts'
import { createQueue } from '../../../shared/turns.ts'
import { useKestovaToast } from '../toast/use-kestova-toast.ts'
import type { CurrentUser } from './account.ts'
import { syncAdEmail } from './ad-email.ts'
import { signInAsDeveloper } from './developer-sign-in.ts'
import { takeOverFromGuest } from './kept-drafts.ts'
import { createNativeSignIn, SIGN_IN_FAILED } from './native-sign-in.ts'
import { providerUrl, returnAddresses, revokeRefreshToken, toQuery } from './provider.ts'
import { createTokenRefresh } from './refresh.ts'
import { createRestore } from './restore.ts'
import { offerSignIn } from './sign-in-offer.ts'
import { postSignInRoute, rememberIntendedRoute } from './sign-in-routes.ts'
import { createSessionState } from './state.ts'
import { eraseSession, hasSignedOut, SELECT_ACCOUNT_KEY } from './stored-session.ts'
import { finishWithSession, forgetUser, guardTeardown } from './teardown.ts'
import { useUsersApi } from './users-api.ts'
import { webSignIn, type RedirectOptions } from './web-sign-in.ts'

const SESSION_ENDED_TOAST_MS = 6000
const SILENCED_TOAST_MS = 8000
const ASK_AGAIN_MS = 5000

export interface LoginOptions {
  /** Without it, only a browser leaves for the provider by itself. */
  userInitiated?: boolean
  signUp?: boolean
}

/**
 * `error` is meant for display: a translated text or the provider's own words.
 */
export type WebSignInResult = { success: true } | { success: false; cancelled: boolean; error: string }

/**
 * A refusal shows in the words of the message or in an `error` code on the object. A thrown value
 * that is no `Error` counts as a failure.
 */
const isCancelled = (error: unknown) =>
  error instanceof Error &&
  (/access_denied|cancelled/.test(error.message) || ('error' in error && error.error === 'access_denied'))

/**
 * Returns at once. Without a phone or a bridge nothing happens; if the desktop can't open the
 * address, that is only logged.
 */
function openSystemBrowser(url: string) {
  const phone = getPhone()
  if (phone) void openPhoneBrowser(phone, url)
  else
    getBridge()
      ?.openExternalAuth(url)
      .catch((error: unknown) => console.warn(failureText(error)))
}

/** The one owner of the session: who is signed in, with which tokens, and what has to happen next. */
export const useAuthenticationStore = defineStore('authentication', () => {
  // The order counts: the parts need this state, and two of them need `refresh`. The functions
  // passed to them are hoisted declarations; as `const` arrows they could not be used yet.
  // `clearStore` needs `native`, so it must not run before that is set.
  const session = createSessionState()
  const refresh = createTokenRefresh(session)
  const restore = createRestore(session, { refresh, clearStore, expireSession })
  const native = createNativeSignIn(session, { refresh, onSignedIn: enterApp })

  const requiresUserCreation = computed(() => session.needsUserCreation.value)
  const requiresOnboardingCompletion = computed(() => session.needsOnboardingCompletion.value)
  const hasProfileCheckFailed = computed(() => session.profileCheckFailed.value)

  // A 404 is an answer, not a failure: this account has no player yet. The session is saved even
  // if the record could not be read, since the sign-in itself has succeeded.
  async function readNewUser(warning: string) {
    const { found, status, error } = await session.readUser()
    if (!found && status !== 404) console.warn(warning, failureText(error))
    await session.save()
    session.restored.value = Promise.resolve(true)
  }

  async function enterApp() {
    localStorage.removeItem(SELECT_ACCOUNT_KEY)
    await readNewUser('Failed to fetch user profile:')
    refresh.setupTokenRefreshTimer()
    // Worked out after the record was read, because the three flags depend on that answer.
    session.pendingRedirect.value = postSignInRoute({
      requiresUserCreation: requiresUserCreation.value,
      requiresOnboardingCompletion: requiresOnboardingCompletion.value,
      hasProfileCheckFailed: hasProfileCheckFailed.value,
    })
  }

  function clearStore() {
    // Otherwise, the next player in this tab would find it.
    if (session.currentUser.value) takeOverFromGuest(session.currentUser.value.userId)
    resetAnalytics()
    refresh.clearTokenRefreshTimer()
    // A refresh or change that is still under way compares this number with the one it began with,
    // and then leaves the next session alone.
    session.authGeneration.value++
    session.token.value = ''
    session.refreshToken.value = ''
    session.tokenExpiry.value = 0
    session.currentUser.value = undefined
    session.authenticatedAccount.value = undefined
    session.needsUserCreation.value = false
    session.needsOnboardingCompletion.value = false
    session.profileCheckFailed.value = false
    session.pendingRedirect.value = null
    // Keeps a later `initializeAuth` from bringing the session back.
    session.restored.value = Promise.resolve(false)
    native.endAttempt()
    forgetUser()
    eraseSession()
    void syncAdEmail()
  }

  async function expireSession() {
    // Read before `clearStore` empties it, because `webSignIn.forget` gets the token that has
    // ended.
    const token = session.token.value
    clearStore()
    if (isDesktop()) useKestovaToast().showWarning(appTranslate('modals.login.sessionEnded'), SESSION_ENDED_TOAST_MS)
    if (!isNative()) await guardTeardown('oidc user removal', () => webSignIn.forget(token))
  }

  async function loginWithOAuth({ userInitiated = false, signUp = false }: LoginOptions = {}) {
    if (!userInitiated && native.isSigningIn()) {
      console.log('OAuth flow already in progress, skipping duplicate call')
      return
    }
    // A native app opens no browser unasked. A phone is led to its login page, and a desktop stays
    // where it is.
    if (!userInitiated && isNative()) {
      if (isPhone()) session.pendingRedirect.value = '/login'
      return
    }
    const selectAccount = hasSignedOut()
    if (isNative()) await native.signIn({ selectAccount, signUp })
    else await leaveForProvider({ ...(selectAccount ? { prompt: 'login' } : {}), signUp })
  }

  // Runs when the player takes up the offer in `reauthenticate`. It counts as the user's wish, so
  // native apps open the browser here, too.
  async function signInAnew() {
    clearStore()
    rememberIntendedRoute(location.pathname + location.search)
    await loginWithOAuth({ userInitiated: true })
  }

  /** The service no longer accepts the session. */
  async function reauthenticate() {
    // Several requests can be refused at once. The first ends the session, and the others stop
    // here.
    if (!session.isAuthenticated.value) return
    // Going on would drop what is written. The session is left as it is, refused token included,
    // until the player takes up the offer.
    if (hasUnsaved()) return offerSignIn(() => void leaveToSignIn(signInAnew))
    await expireSession()
    if (!isNative()) rememberIntendedRoute(location.pathname + location.search)
    await loginWithOAuth()
  }

  async function leaveForProvider(options: RedirectOptions) {
    // Emptied first, so that the same failure at the next try is a change again for whoever
    // watches it.
    native.oauthError.value = null
    try {
      await webSignIn.redirect(options)
    } catch (error) {
      console.error('The sign-in provider cannot be reached:', failureText(error))
      native.oauthError.value = SIGN_IN_FAILED
    }
  }

  /** Completes a browser's sign-in on the page to which the provider returns. */
  async function handleOAuthCallback(): Promise<WebSignInResult> {
    try {
      const { token, account } = await webSignIn.complete()
      localStorage.removeItem(SELECT_ACCOUNT_KEY)
      // Set before the record is read, because that request takes its token from here.
      session.token.value = token
      session.authenticatedAccount.value = account
      await readNewUser('Failed to fetch user profile:')
      return { success: true }
    } catch (error) {
      console.error('OAuth callback error:', failureText(error))
      if (isCancelled(error)) {
        return { success: false, cancelled: true, error: appTranslate('toast.authentication.cancelled') }
      }
      // Only the provider's own words are meant for players, and not those of a broken connection.
      const message = error instanceof Error && 'error' in error ? error.message : ''
      // With `||` the empty message of other errors gives way to the translated text; `??` would
      // show nothing.
      return { success: false, cancelled: false, error: message || appTranslate('toast.authentication.failed') }
    }
  }

  /** Nobody waits for the provider: it may be out of reach. */
  async function revoke() {
    // Taken before `logout` goes on to `clearStore`, after which a native app has no refresh token
    // left. The revocation itself is not awaited.
    const token = isNative() ? session.refreshToken.value : await webSignIn.refreshToken()
    if (token) void guardTeardown('refresh token revocation', () => revokeRefreshToken(token))
  }

  // What still needs the session comes first, then `clearStore`, and the provider's own sign-out
  // last. In a browser that last step leaves the page.
  async function logout() {
    await finishWithSession()
    await guardTeardown('refresh token revocation', revoke)
    clearStore()
    localStorage.setItem(SELECT_ACCOUNT_KEY, 'true')
    if (isNative()) {
      const query = toQuery({ client_id: useConfig().clientId, returnTo: returnAddresses().signedOut })
      openSystemBrowser(`${providerUrl('v2/logout')}?${query}`)
      // Has to follow `clearStore`, which sets the redirect to null.
      session.pendingRedirect.value = isDesktop() ? '/feed' : '/login'
      return
    }
    try {
      await webSignIn.signOut()
    } catch (error) {
      console.warn('logout: signoutRedirect failed', failureText(error))
      // The page was not left, so the library's user is removed here and the player is led to the
      // start page.
      await guardTeardown('oidc user removal', () => webSignIn.forget())
      session.pendingRedirect.value = '/'
    }
  }

  /** For work on Kestova itself: signs in without a provider, where the service allows it. */
  async function loginAsDevUser({ admin = false }: { admin?: boolean } = {}): Promise<boolean> {
    // Vite puts `false` here in a production build, so nothing below can run there.
    if (!import.meta.env.DEV) return false
    const signIn = await signInAsDeveloper(admin)
    if (!signIn) return false
    session.token.value = signIn.token
    session.tokenExpiry.value = signIn.tokenExpiry
    session.authenticatedAccount.value = signIn.account
    await readNewUser('Dev login: failed to fetch user profile:')
    console.log('Dev login successful for', signIn.account.accountId)
    return true
  }

  // False means that nobody is signed in or that a needed refresh brought no token, even if the
  // trouble may pass. In a browser, the expiry is not looked at here.
  async function ensureValidToken(): Promise<boolean> {
    if (!session.isAuthenticated.value) return false
    if (!isNative() || !session.isTokenExpired() || !session.refreshToken.value) return true
    console.log('Token expired, attempting refresh...')
    return (await refresh.refreshAccessToken()) === 'refreshed'
  }

  // Reads and changes of the record take turns, so a read that began before a change can't
  // overwrite its newer answer.
  const inTurn = createQueue()

  const refreshCurrentUser = () =>
    inTurn(async () => {
      if (!session.isAuthenticated.value) return false
      // `isGone` means a player who was known and no longer exists, which ends the session. Any
      // other 404 is kept as the state of an account without a player; further failures change
      // nothing in storage.
      const { found, status, error, isGone } = await session.readUser()
      if (isGone) await reauthenticate()
      else if (found || status === 404) await session.save()
      else console.warn('Failed to refresh current user:', failureText(error))
      return found
    })

  /** One failure at the sign-in must not leave the player nameless until the next start. */
  const isNameless = () =>
    session.isAuthenticated.value && session.profileCheckFailed.value && !session.currentUser.value
  // The next pause begins after the answer, so a slow service is not asked twice at once.
  const askAgain = useTimeoutPoll(async () => void (await refreshCurrentUser()), ASK_AGAIN_MS, { immediate: false })
  // Stops by itself once a record arrives or the session ends, since either makes `isNameless`
  // false.
  watch(isNameless, (isWanted) => (isWanted ? askAgain.resume() : askAgain.pause()))

  /**
   * Changes the player's record at the service, which answers with the whole new record. If that answer is lost, the
   * record is read again, and `isDone` tells whether the change was made.
   */
  async function changeCurrentUser(
    change: (userId: string) => Promise<CurrentUser>,
    isDone: (user: CurrentUser) => boolean,
  ) {
    // Taken at the call and not when the turn comes, so that a sign-out during the wait is
    // noticed.
    const generation = session.authGeneration.value
    const isSamePlayer = () => generation === session.authGeneration.value
    await inTurn(async () => {
      const userId = session.currentUser.value?.userId
      // The player may have signed out while the change waited for its turn. It is not for the next player.
      if (!userId || !isSamePlayer()) throw new Error('Nobody is signed in')
      try {
        const user = await change(userId)
        if (isSamePlayer()) setCurrentUser(user)
      } catch (error) {
        // A clear refusal is thrown on at once. Only after a lost answer is the record read again,
        // and `readUser` puts it into `currentUser`, where the next line checks it.
        if (!isAnswerLost(error) || !isSamePlayer() || !(await session.readUser()).found) throw error
        if (!session.currentUser.value || !isDone(session.currentUser.value)) throw error
      }
    })
  }

  // If the answer to a new `displayName` "mirelle" is lost, the change counts as made when the
  // record read afterwards has exactly that name.
  const updateCurrentUser = (changes: PlayerChanges) =>
    changeCurrentUser(
      (userId) => useUsersApi().updateUser(userId, changes),
      (user) => Object.entries(changes).every(([name, value]) => user[name as keyof CurrentUser] === value),
    )

  // Whoever has a record needs no new one. Saving is not awaited, so callers see the player at
  // once.
  function setCurrentUser(user: CurrentUser) {
    session.currentUser.value = user
    session.needsUserCreation.value = false
    session.checkOnboardingCompletion(user)
    void session.save()
  }

  connectSession({
    // A function, not a value: requests get the token of the moment, also after a refresh or
    // sign-out.
    token: () => session.token.value,
    isOwn: session.isOwnToken,
    isRestoring: restore.isAuthInitializing,
    missing() {
      if (isPhone()) session.pendingRedirect.value = '/login'
    },
    // With an end date the player is told until when the suspension lasts; without one, it is a
    // ban.
    silenced(until) {
      const date = until && new Date(until).toLocaleString(currentLocale(), { dateStyle: 'long', timeStyle: 'short' })
      const text = date ? appTranslate('toast.suspended', { date }) : appTranslate('toast.banned')
      useKestovaToast().showWarning(text, SILENCED_TOAST_MS)
    },
    refresh: refresh.refreshAccessToken,
    reauthenticate,
  })

  // Pinia takes the refs for state that can be written from outside, and the `computed` ones for
  // getters. A ref left out here would be missing from its plugins and devtools.
  return {
    currentUser: session.currentUser,
    token: session.token,
    refreshToken: session.refreshToken,
    tokenExpiry: session.tokenExpiry,
    authenticatedAccount: session.authenticatedAccount,
    needsUserCreation: session.needsUserCreation,
    needsOnboardingCompletion: session.needsOnboardingCompletion,
    profileCheckFailed: session.profileCheckFailed,
    authGeneration: session.authGeneration,
    pendingRedirect: session.pendingRedirect,
    oauthPending: native.oauthPending,
    oauthError: native.oauthError,
    oauthReleased: native.oauthReleased,

    getCurrentUser: computed(() => session.currentUser.value),
    getCurrentToken: computed(() => session.token.value),
    getAuthenticatedAccount: computed(() => session.authenticatedAccount.value),
    isAuthenticated: session.isAuthenticated,
    isGuest: session.isGuest,
    requiresUserCreation,
    requiresOnboardingCompletion,
    hasProfileCheckFailed,

    initializeAuth: restore.initializeAuth,
    refreshAccessToken: refresh.refreshAccessToken,
    ensureValidToken,
    refreshCurrentUser,
    changeCurrentUser,
    updateCurrentUser,
    setCurrentUser,
    attemptAuthentication: () => useUsersApi().attemptAuthenticatedRequest(),
    saveToStorage: session.save,
    expireSession,
    clearStore,
    loginWithOAuth,
    handleOAuthCallback,
    failOAuth: native.failOAuth,
    releaseAbandonedOAuth: native.releaseAbandonedOAuth,
    openSystemBrowser,
    logout,
    loginAsDevUser,
  }
})
