/*
 * Signs a user in through a browser outside the page, by the OAuth code flow with a proof key.
 * `signIn` stores an attempt, opens the provider's address and leaves `takeAnswer` waiting on
 * `window`. The link that comes back goes on to `finishSignIn`, which finds the attempt by its
 * state, trades the code for tokens and runs `onSignedIn`. The attempts lie in session storage and
 * outlast a reload of the page; the flags, the timer and the attempt number here don't.
 */
import { ref } from 'vue'
import { takeHandOver } from '../analytics/acquisition.ts'
import { captureEvent } from '../analytics/analytics.ts'
import { getBridge, getPhone } from '../build.ts'
import { useConfig } from '../config.ts'
import { openPhoneSignIn, type PhoneSignIn } from '../phone/browser.ts'
import { failureText } from '../service/http.ts'
import { accountFromClaims } from './account.ts'
import { decodeJwt, generateCodeChallenge, generateRandomString, signInAttempts } from './proof-key.ts'
import { providerUrl, requestTokens, returnAddresses, SCOPE, toQuery, type TokenAnswer } from './provider.ts'
import type { TokenRefresh } from './refresh.ts'
import type { SessionState } from './state.ts'

declare global {
  interface Window {
    /** Finishes the sign-in that waits for the system's browser, given the link that came back. */
    pendingAuthCallback?: ((link: string) => void) | undefined
  }
}

const SIGN_IN_TIMEOUT_MS = 5 * 60_000
const STATE_LENGTH = 32
/**
 * The proof-key standard allows a verifier of 43 to 128 characters.
 */
const VERIFIER_LENGTH = 64
export const SIGN_IN_FAILED = 'modals.login.validation.error'

export interface SignInRequest {
  selectAccount: boolean
  signUp: boolean
}

interface Collaborators {
  refresh: TokenRefresh
  /** The tokens are there: everything that follows a sign-in. */
  onSignedIn(): Promise<void>
}

async function authorizeUrl({ selectAccount, signUp }: SignInRequest): Promise<string> {
  const attempt = { state: generateRandomString(STATE_LENGTH), codeVerifier: generateRandomString(VERIFIER_LENGTH) }
  // Stored before the browser opens: the answer brings back only the state, and the verifier must
  // be found by it, even after a reload.
  signInAttempts.add(attempt)
  const { clientId, audience } = useConfig()
  const query = toQuery({
    client_id: clientId,
    redirect_uri: returnAddresses().signedIn,
    response_type: 'code',
    scope: SCOPE,
    audience,
    state: attempt.state,
    code_challenge: await generateCodeChallenge(attempt.codeVerifier),
    code_challenge_method: 'S256',
    ...(selectAccount ? { prompt: 'select_account' } : {}),
    ...(signUp ? { screen_hint: 'signup' } : {}),
  })
  return `${providerUrl('authorize')}?${query}`
}

/**
 * The provider compares `redirectUri` with the one in the authorize request, so both must come
 * from `returnAddresses().signedIn`.
 */
const exchangeCodeForTokens = (code: string, redirectUri: string, codeVerifier: string): Promise<TokenAnswer> => {
  console.log('Exchanging code at:', providerUrl('oauth/token'))
  return requestTokens(
    { grant_type: 'authorization_code', code, redirect_uri: redirectUri, code_verifier: codeVerifier },
    'exchange',
  )
}

/** Sign-in through a browser outside the page, for the desktop and the phone. */
export function createNativeSignIn(session: SessionState, { refresh, onSignedIn }: Collaborators) {
  const oauthPending = ref(false)
  const oauthError = ref<string | null>(null)
  /** Given up, though its answer may still come. */
  const oauthReleased = ref(false)

  let isInProgress = false
  let attemptNumber = 0
  let timeout: ReturnType<typeof setTimeout> | undefined
  let phoneSignIn: PhoneSignIn | undefined

  function endAttempt() {
    isInProgress = false
    oauthPending.value = false
    oauthReleased.value = false
    clearTimeout(timeout)
  }

  // Does nothing unless an attempt is running or released, so a second failure neither replaces
  // the error nor is counted again.
  function failOAuth(messageKey: string) {
    if (!isInProgress && !oauthReleased.value) return
    endAttempt()
    oauthError.value = messageKey
    window.pendingAuthCallback = undefined
    captureEvent('sign_in_failed', { reason: messageKey })
  }

  // Unlike `failOAuth`, this leaves the callback on `window` and sets no error, so a late answer
  // can still sign the user in. The flag must be set after `endAttempt`, which resets it.
  function releaseAbandonedOAuth() {
    if (!isInProgress) return
    endAttempt()
    oauthReleased.value = true
    captureEvent('sign_in_abandoned')
  }

  async function finishSignIn(link: string) {
    const answer = new URLSearchParams(link.split('?')[1] ?? '')
    // Taking removes the attempt from storage, so each state works once, and `hasAny` in `fail`
    // then speaks of the other attempts alone.
    const attempt = signInAttempts.take(answer.get('state'))
    const fail = () => {
      if (!signInAttempts.hasAny()) return failOAuth(SIGN_IN_FAILED)
      // This answer belongs to another attempt. The right one may still come from another browser tab, and the player
      // can start again meanwhile.
      window.pendingAuthCallback = takeAnswer
      // An answer with an unknown state leaves the running attempt as it is; one that matched a
      // stored attempt but failed releases it.
      if (attempt) releaseAbandonedOAuth()
    }

    const refusal = answer.get('error')
    const code = answer.get('code')
    if (refusal) console.error('Auth error:', refusal, answer.get('error_description'))
    else if (!attempt) console.error('State mismatch')
    else if (!code) console.error('No authorization code received')
    if (refusal || !attempt || !code) return fail()

    try {
      takeSession(await exchangeCodeForTokens(code, returnAddresses().signedIn, attempt.codeVerifier))
      takeHandOver(link)
      await onSignedIn()
      endAttempt()
    } catch (error) {
      console.error('Error processing InAppBrowser callback:', failureText(error))
      fail()
    }
  }

  function takeAnswer(link: string) {
    window.pendingAuthCallback = undefined
    phoneSignIn?.close()
    void finishSignIn(link)
  }

  function takeSession(tokens: TokenAnswer) {
    // Older attempts are dropped once tokens have come. With none left, an error in `onSignedIn`
    // ends in `failOAuth` instead of more waiting.
    signInAttempts.clear()
    refresh.takeTokens(tokens)
    if (tokens.id_token) session.authenticatedAccount.value = accountFromClaims(decodeJwt(tokens.id_token))
  }

  function supersede() {
    console.warn('Superseding an in-progress OAuth flow: user asked again')
    clearTimeout(timeout)
    window.pendingAuthCallback = undefined
    phoneSignIn?.close()
  }

  /** Resolves when the browser has been opened. */
  async function signIn(request: SignInRequest) {
    if (isInProgress) supersede()
    isInProgress = true
    oauthPending.value = true
    oauthError.value = null
    oauthReleased.value = false
    // An earlier attempt's browser may close, or fail to open, after a new attempt has begun. Its
    // handlers compare their number with the latest, so attempt 1 cannot end attempt 2.
    const number = ++attemptNumber
    clearTimeout(timeout)
    // After five minutes only the pending display ends. `isInProgress` and the callback stay, so a
    // late answer is still taken.
    timeout = setTimeout(() => {
      oauthPending.value = false
      captureEvent('sign_in_timed_out')
    }, SIGN_IN_TIMEOUT_MS)

    try {
      const url = await authorizeUrl(request)
      const phone = getPhone()
      // Set before the browser opens, so that a quick answer finds it.
      window.pendingAuthCallback = takeAnswer
      if (phone) {
        phoneSignIn = openPhoneSignIn(phone, url, returnAddresses().signedIn, {
          onAnswer: takeAnswer,
          onClosed: () => {
            if (number === attemptNumber) endAttempt()
          },
        })
      } else await getBridge()?.openExternalAuth(url)
    } catch (error) {
      console.error('The browser could not be opened:', failureText(error))
      if (number === attemptNumber) failOAuth(SIGN_IN_FAILED)
    }
  }

  // The page may have been loaded anew while the user was in the browser.
  if (signInAttempts.hasAny()) window.pendingAuthCallback = takeAnswer

  return {
    oauthPending,
    oauthError,
    oauthReleased,
    isSigningIn: () => isInProgress,
    signIn,
    endAttempt,
    failOAuth,
    releaseAbandonedOAuth,
  }
}
