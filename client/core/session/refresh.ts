/*
 * Renews the access token, at a caller's request or by a timer. `refreshAccessToken` picks the way
 * by build: the sign-in library in a browser, the stored refresh token elsewhere. Both write the
 * new token into the shared session and save it, unless `authGeneration` has changed during the
 * wait. The native way then sets the timer for the next renewal.
 */
import { isNative } from '../build.ts'
import { useConfig } from '../config.ts'
import { failureText, type RefreshResult } from '../service/http.ts'
import { isInvalidGrant, renewTwice, requestTokens, type TokenAnswer } from './provider.ts'
import type { SessionState } from './state.ts'
import { webSignIn } from './web-sign-in.ts'

const REFRESH_EARLY_MS = 5 * 60_000
/** Keeps a token that lives only minutes from being refreshed without end. */
const SMALLEST_DELAY_MS = 30_000
/** A timer that is set for some weeks ahead would run at once. */
const LONGEST_DELAY_MS = 24 * 60 * 60_000
const RETRY_MS = 30_000

function discard(): RefreshResult {
  console.log('Auth state changed during refresh, discarding result')
  return 'transient'
}

export function createTokenRefresh(session: SessionState) {
  let timer: ReturnType<typeof setTimeout> | undefined
  let running: Promise<RefreshResult> | undefined

  // Fields missing from the answer leave the old values standing, so without rotation the same
  // refresh token is used again. `expires_in` is in seconds, the expiry in milliseconds: 3600 adds
  // 3,600,000.
  function takeTokens(answer: TokenAnswer) {
    session.token.value = answer.access_token
    if (answer.refresh_token) session.refreshToken.value = answer.refresh_token
    if (answer.expires_in) session.tokenExpiry.value = Date.now() + answer.expires_in * 1000
  }

  async function renewOnWeb(isCurrent: () => boolean): Promise<RefreshResult> {
    const user = await webSignIn.renew()
    if (!isCurrent()) return discard()
    if (user === 'unreachable') return 'transient'
    // The player has to ask the provider again.
    if (user === 'refused') return 'no_token'
    // The library may hold another account's user; its token must not enter this session.
    if (!session.isOwnAccount(user.account)) return 'transient'
    session.token.value = user.token
    await session.save()
    return 'refreshed'
  }

  async function renewWithRefreshToken(isCurrent: () => boolean): Promise<RefreshResult> {
    if (!session.refreshToken.value) {
      console.log('No refresh token available')
      return 'no_token'
    }
    try {
      const fields = {
        grant_type: 'refresh_token',
        refresh_token: session.refreshToken.value,
        audience: useConfig().audience,
      }
      const answer = await renewTwice(() => requestTokens(fields, 'refresh'), isInvalidGrant)
      // Checked after the wait and before any write: a result that belongs to an earlier
      // generation must not overwrite the present session.
      if (!isCurrent()) return discard()
      if (!answer.refresh_token) console.warn('Refresh grant returned no new refresh_token (rotation off?)')
      takeTokens(answer)
    } catch (error) {
      if (!isCurrent()) return discard()
      if (isInvalidGrant(error)) {
        console.warn('Refresh token rejected (invalid_grant)')
        return 'invalid_grant'
      }
      // Any other failure keeps the session and its refresh token, so that a later try can
      // succeed.
      console.error('Failed to refresh token (transient):', failureText(error))
      return 'transient'
    }
    await session.save()
    setupTokenRefreshTimer()
    console.log('Token refreshed successfully')
    return 'refreshed'
  }

  /** However many ask at once, the provider is asked once. */
  function refreshAccessToken(): Promise<RefreshResult> {
    const generation = session.authGeneration.value
    const isCurrent = () => generation === session.authGeneration.value
    // Cleared on success and failure alike; otherwise every later call would get the old result.
    running ??= (isNative() ? renewWithRefreshToken(isCurrent) : renewOnWeb(isCurrent)).finally(() => {
      running = undefined
    })
    return running
  }

  function clearTokenRefreshTimer() {
    clearTimeout(timer)
    timer = undefined
  }

  function refreshIn(delayMs: number) {
    clearTokenRefreshTimer()
    timer = setTimeout(async () => {
      console.log('Automatic token refresh triggered')
      // Only a transient failure is tried again, every 30 seconds while somebody is signed in.
      // After a native success, the next timer is already set.
      if ((await refreshAccessToken()) === 'transient' && session.isAuthenticated.value) scheduleRefreshRetry()
    }, delayMs)
  }

  const scheduleRefreshRetry = () => refreshIn(RETRY_MS)

  /** In a browser the sign-in library renews by itself. */
  function setupTokenRefreshTimer() {
    clearTokenRefreshTimer()
    if (!isNative() || !session.refreshToken.value || !session.tokenExpiry.value) return
    const remaining = session.tokenExpiry.value - Date.now()
    if (remaining <= 0) return scheduleRefreshRetry()
    // With 60 minutes left, the refresh comes in 55. With 4 left, the difference is negative and
    // the delay becomes 30 seconds; with 60 days left, it is cut to 24 hours.
    const delay = Math.min(Math.max(remaining - REFRESH_EARLY_MS, SMALLEST_DELAY_MS), LONGEST_DELAY_MS)
    console.log(`Token refresh scheduled in ${Math.round(delay / 60_000)} minutes`)
    refreshIn(delay)
  }

  return { takeTokens, refreshAccessToken, setupTokenRefreshTimer, scheduleRefreshRetry, clearTokenRefreshTimer }
}

export type TokenRefresh = ReturnType<typeof createTokenRefresh>
