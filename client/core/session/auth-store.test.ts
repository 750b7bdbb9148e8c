/*
 * Drives the real session store through restarts, refreshes, sign-ins and sign-outs, while the
 * service, the desktop's bridge and the sign-in library are replaced. `restart` prepares a desktop
 * that was signed in before; where a browser's session matters, an object takes the place of the
 * user manager. Desktop sign-ins go through `startSignIn`, which gives the parameters of the
 * opened address, and `comeBack`, which must carry the `state` found there. Tests of waiting and
 * repeating use a false clock and move it by hand, so a promise that depends on it is awaited only
 * after the clock has moved.
 */
import { flushPromises } from '@vue/test-utils'
import { createPinia, setActivePinia } from 'pinia'
import { beforeEach, expect, test, vi } from 'vitest'
import { createApp, effectScope, nextTick } from 'vue'
import { fakeBridge, fakeService } from '../../test/fakes.ts'
import desktop from '../boots/desktop.ts'
import { useDraftGuard, useUnsaved } from '../navigation/draft-guard.ts'
import { ask } from '../service/ask.ts'
import type { AppContext } from '../start.ts'
import { toastBus, type ToastMessage } from '../toast/toast-bus.ts'
import { useAuthenticationStore } from './auth-store.ts'
import { useSignInPrompt } from './sign-in-prompt.ts'

const USER = 'GET /api/users/authorized'
const player = { userId: 'u1', displayName: 'mirelle', birthDate: '1998-05-14' }
const tokens = { accessToken: 'kept-access', refreshToken: 'kept-refresh' }
/**
 * As the provider answers: `expires_in` is in seconds, while the store's expiry is a point in
 * epoch milliseconds.
 */
const fresh = { access_token: 'new-access', refresh_token: 'new-refresh', expires_in: 3600 }

// The store lives in the active Pinia. Without a new one, the tokens and flags of one test would
// still be there in the next.
beforeEach(() => setActivePinia(createPinia()))

/** A desktop with a session from an earlier run. */
function restart({ expiresIn = 3600, answer = fresh as object | Error } = {}) {
  // `expiresIn` is in seconds and may be short: 30 is stored as the present moment plus 30,000
  // milliseconds.
  localStorage.setItem('kestova.session.token-expiry', String(Date.now() + expiresIn * 1000))
  // An `Error` as the answer makes the exchange reject. Tests can also let a single call fail on
  // top of this, after which the answer given here applies again.
  const tokenExchange = vi.fn<() => Promise<object>>(async () => {
    if (answer instanceof Error) throw answer
    return answer
  })
  const storeDesktopTokens = vi.fn<(tokens: object) => Promise<void>>(async () => {})
  const { tell } = fakeBridge({
    readDesktopTokens: async () => tokens,
    tokenExchange,
    storeDesktopTokens,
    telemetry: undefined,
  })
  return { store: useAuthenticationStore(), tokenExchange, storeDesktopTokens, tell }
}

test('a desktop session survives a restart, and leaves no token in the page’s storage', async () => {
  const service = fakeService({ [USER]: player })
  const { store } = restart()
  localStorage.setItem('kestova.session.account', JSON.stringify({ accountId: 'a1', email: 'm@kestova.example' }))
  // Two callers at the same time have to share one restoration. The count below proves it: the
  // player is read once, not twice.
  expect(await Promise.all([store.initializeAuth(), store.initializeAuth()])).toEqual([true, true])
  expect(store.currentUser).toEqual(player)
  expect(service.count(USER)).toBe(1)
  expect(window.electronAPI?.ads?.setUserEmail).toHaveBeenCalledWith('m@kestova.example')
  // Both kept tokens begin with "kept-", so this one pattern finds either of them under whatever
  // key it might have been written.
  expect(JSON.stringify({ ...localStorage })).not.toMatch(/kept-/)
})

test('a token close to its end is renewed before it is used', async () => {
  const service = fakeService({ [USER]: player })
  // With thirty seconds left the token has not run out yet, but it could do so on the way to the
  // service.
  const { store, storeDesktopTokens } = restart({ expiresIn: 30 })
  await store.initializeAuth()
  expect(service.calls.at(-1)?.token).toBe('Bearer new-access')
  // The pair is stored together, since the answer also brought a new refresh token in place of the
  // kept one.
  expect(storeDesktopTokens).toHaveBeenLastCalledWith({ accessToken: 'new-access', refreshToken: 'new-refresh' })
})

test.each([
  ['refuses the refresh token', new Error('Token exchange failed: 400 {"error":"invalid_grant"}'), false],
  ['cannot be reached', new Error('Token exchange failed: 503'), true],
])('when the provider %s the session is kept: %s', async (_when, answer, kept) => {
  // The 401 makes the store try a refresh, and the outcome of that decides: `invalid_grant` is
  // final and ends the session, while a 503 says nothing about the token.
  fakeService({ [USER]: 401 })
  const { store } = restart({ answer })
  expect(await store.initializeAuth()).toBe(kept)
  expect(store.isAuthenticated).toBe(kept)
})

test('a session that has ended while only the program asked the service ends on the page, too', async () => {
  const { answers } = fakeService({ [USER]: player })
  const { store, tell } = restart({ answer: new Error('Token exchange failed: 400 {"error":"invalid_grant"}') })
  desktop({} as AppContext)
  await store.initializeAuth()
  // The service refuses from here on, but the page has asked nothing since. It learns of the
  // refusal through `tell` alone.
  answers[USER] = 401
  tell('onTokensRefused', undefined)
  await vi.waitFor(() => expect(store.isAuthenticated).toBe(false))
})

test('a player of the last visit is in at once, however long the service takes', async () => {
  fakeService({ [USER]: player })
  // This request never settles, so the player can only come from what the last visit has stored.
  // It has to be stubbed after `fakeService`, to take the place of the answer given there.
  vi.stubGlobal('fetch', () => new Promise(() => {}))
  const { store } = restart()
  localStorage.setItem('kestova.session.user', JSON.stringify(player))
  expect(await store.initializeAuth()).toBe(true)
  expect(store).toMatchObject({ currentUser: player, hasProfileCheckFailed: false })
})

test('a browser whose sign-in library loads slowly keeps its player', async () => {
  const user = { access_token: 'web-access', profile: { sub: 'a1' } }
  const getUser = () => new Promise((load) => setTimeout(load, 5000, user))
  vi.doMock('./oidc-manager.ts', () => ({ getUserManager: () => ({ getUser, events: { addUserLoaded() {} } }) }))
  // `vi.doMock` reaches only imports that come after it. Loading the module here, before the clock
  // is replaced, has it ready when the store asks for it.
  await import('./oidc-manager.ts')
  fakeService({ [USER]: player })
  vi.useFakeTimers()
  const isSignedIn = useAuthenticationStore().initializeAuth()
  // Ten seconds of the false clock are more than the five that `getUser` takes. Giving up on the
  // library earlier would make the player a guest.
  await vi.advanceTimersByTimeAsync(10_000)
  expect(await isSignedIn).toBe(true)
})

// The `error` code on the second failure makes the difference: `invalid_grant` means that the
// token is of no more use, while an error without such a code may pass.
test.each([
  ['is in trouble', new Error('Service Unavailable (503)'), 'transient'],
  ['refuses the refresh token', Object.assign(new Error('No'), { error: 'invalid_grant' }), 'no_token'],
])('a browser whose provider %s', async (_when, failure, expected) => {
  vi.spyOn(console, 'error').mockImplementation(() => {})
  const users = { getUser: async () => ({ refresh_token: 'web-refresh' }), signinSilent: () => Promise.reject(failure) }
  vi.doMock('./oidc-manager.ts', () => ({ getUserManager: () => users }))
  expect(await useAuthenticationStore().refreshAccessToken()).toBe(expected)
})

test('a renewed session of another player, who has signed in in another tab, is not taken', async () => {
  const user = { access_token: 'halvards', profile: { sub: 'halvard' } }
  const users = { getUser: async () => undefined, signinSilent: async () => user }
  vi.doMock('./oidc-manager.ts', () => ({ getUserManager: () => users }))
  const store = useAuthenticationStore()
  // The store is filled by hand, as if mirelle were signed in here, while the library's silent
  // renewal answers with halvard's session.
  Object.assign(store, { token: 'mirelles', authenticatedAccount: { accountId: 'mirelle' } })
  // The renewed `sub` differs from the account at hand, so the result is "transient" and the token
  // stays mirelle's. The array is evaluated from left to right, so the token is read after the
  // refresh.
  expect([await store.refreshAccessToken(), store.token]).toEqual(['transient', 'mirelles'])
})

test('a web page in place of the player leads nobody to sign up again', async () => {
  fakeService({ [USER]: player })
  const headers = { 'content-type': 'text/html' }
  // A `Response` has status 200 unless told otherwise, so the status alone would let this page
  // pass as a player. The content has to give it away.
  vi.stubGlobal('fetch', async () => new Response('<html>Hotel Wi-Fi</html>', { headers }))
  const { store } = restart()
  expect(await store.initializeAuth()).toBe(true)
  // The record counts as unread, not as incomplete: that is why no onboarding is asked for.
  expect(store).toMatchObject({ currentUser: undefined, needsOnboardingCompletion: false, profileCheckFailed: true })
})

// Only the 404 says that there is no player yet. After a 500 nobody knows, so asking for a new
// profile could lead an existing player to make a second one.
test.each([
  [404, { needsUserCreation: true, profileCheckFailed: false }],
  [500, { needsUserCreation: false, profileCheckFailed: true }],
])('a player record that answers %i keeps the session', async (status, flags) => {
  fakeService({ [USER]: status })
  const { store } = restart()
  expect(await store.initializeAuth()).toBe(true)
  expect(store).toMatchObject(flags)
})

test('a player whose record could not be read at first is known a little later', async () => {
  vi.useFakeTimers()
  const service = fakeService({ [USER]: 503 })
  const { store } = restart()
  await store.initializeAuth()
  service.answers[USER] = player
  // The store asks again after 5000 milliseconds, so 6000 leave room for one more question and its
  // answer.
  await vi.advanceTimersByTimeAsync(6000)
  expect(store.currentUser).toEqual(player)
})

test.each([
  ['while it is used', true],
  ['at the next start', false],
])(
  'an account that was deleted on another machine is signed out %s, and not asked for a new profile',
  async (_when, isInUse) => {
    const service = fakeService({ [USER]: player })
    const { store } = restart()
    // The stored player is what tells a deleted account from a new one: with the same 404 but
    // nobody known before, a profile would be asked for.
    localStorage.setItem('kestova.session.user', JSON.stringify(player))
    if (isInUse) await store.initializeAuth()
    vi.useFakeTimers()
    service.answers[USER] = 404
    // Not awaited, because the store repeats its question on the false clock, which moves only in
    // the next line. Awaiting it here would hang.
    void (isInUse ? store.refreshCurrentUser() : store.initializeAuth())
    await vi.advanceTimersByTimeAsync(10_000)
    expect(store).toMatchObject({ isGuest: true, needsUserCreation: false })
  },
)

test('a service that does not find a player for a moment signs nobody out', async () => {
  vi.useFakeTimers()
  const service = fakeService({ [USER]: player })
  const { store } = restart()
  await store.initializeAuth()
  service.answers[USER] = 404
  const refreshing = store.refreshCurrentUser()
  // The 404 lasts one second. The call that began under it has to be still undecided then, so that
  // it can meet the player who is back.
  await vi.advanceTimersByTimeAsync(1000)
  service.answers[USER] = player
  await vi.advanceTimersByTimeAsync(10_000)
  expect([await refreshing, store.currentUser]).toEqual([true, player])
})

// The browser last knew the player of a1. If a1 signs in and has no record, it was deleted and the
// session ends; a2 never had that player, so the stored one says nothing and a profile has to be
// made.
test.each([
  ['a1', { isAuthenticated: false, needsUserCreation: false }],
  ['a2', { isAuthenticated: true, needsUserCreation: true }],
])('a browser that knew the player of a1 takes %s without one for %o', async (accountId, expected) => {
  const user = { access_token: 'web-access', profile: { sub: accountId } }
  const users = { getUser: async () => user, removeUser: async () => {}, events: { addUserLoaded() {} } }
  vi.doMock('./oidc-manager.ts', () => ({ getUserManager: () => users }))
  await import('./oidc-manager.ts')
  vi.useFakeTimers()
  localStorage.setItem('kestova.session.user', JSON.stringify(player))
  localStorage.setItem('kestova.session.account', JSON.stringify({ accountId: 'a1' }))
  fakeService({ [USER]: 404 })
  const store = useAuthenticationStore()
  void store.initializeAuth()
  // Gives the store time to repeat its question before it believes the 404.
  await vi.advanceTimersByTimeAsync(10_000)
  expect(store).toMatchObject(expected)
})

/** What the sign-in library has kept for a browser. The provider renews it no more. */
function storedSession(user: object | undefined) {
  const users = {
    getUser: async () => user,
    // Overwrites the parameter that `getUser` reads, so a test can ask `getUser` afterwards
    // whether the library's copy is gone.
    removeUser: async () => void (user = undefined),
    signinSilent: () => Promise.reject(Object.assign(new Error('No'), { error: 'invalid_grant' })),
    events: { addUserLoaded() {} },
  }
  vi.doMock('./oidc-manager.ts', () => ({ getUserManager: () => users }))
  return users
}

test('a session that the service has revoked leaves a browser a visitor’s', async () => {
  const users = storedSession({ access_token: 'revoked', refresh_token: 'dead', profile: { sub: 'a1' } })
  vi.spyOn(console, 'error').mockImplementation(() => {})
  fakeService({ [USER]: 401 })
  // The order in the array matters: `getUser` is asked after `initializeAuth` has finished, and
  // has to find nothing more.
  expect([await useAuthenticationStore().initializeAuth(), await users.getUser()]).toEqual([false, undefined])
})

test('a session that another tab has renewed during the sign-out brings nobody back', async () => {
  const users = storedSession({ access_token: 'renewed', profile: { sub: 'a1' } })
  fakeService({ [USER]: player })
  // The mark that a sign-out leaves. With it, the session found in the library is left over and
  // must be removed, although the service would accept its token.
  localStorage.setItem('kestova_desktop_pending_select_account', 'true')
  expect([await useAuthenticationStore().initializeAuth(), await users.getUser()]).toEqual([false, undefined])
})

test('a session that another tab has renewed late does not take the place of the next player’s', async () => {
  storedSession({ access_token: 'late', profile: { sub: 'a1' } })
  const service = fakeService({ [USER]: { ...player, userId: 'u2' } })
  // The account and token stored here belong to a2, while the library hands out a session of a1.
  // The stored pair has to win, and the last request has to carry "own".
  localStorage.setItem('kestova.session.account', JSON.stringify({ accountId: 'a2' }))
  localStorage.setItem('kestova.session.token', 'own')
  const store = useAuthenticationStore()
  expect([await store.initializeAuth(), store.authenticatedAccount?.accountId]).toEqual([true, 'a2'])
  expect(service.calls.at(-1)?.token).toBe('Bearer own')
})

test('a refresh that was under way at sign-out brings nobody back', async () => {
  fakeService({ [USER]: player })
  const { store } = restart()
  await store.initializeAuth()
  const refreshing = store.refreshAccessToken()
  // Runs while the refresh still waits for its answer. The tokens that arrive afterwards belong to
  // a session that is gone, so they must not be written into the empty store.
  store.clearStore()
  expect(await refreshing).toBe('transient')
  expect(store.token).toBe('')
  expect(await store.initializeAuth()).toBe(false)
})

test('an answer without a new refresh token or expiry keeps the old ones', async () => {
  fakeService({ [USER]: player })
  // Only the access token comes back. Taking the missing fields as they are would leave a session
  // that can't be renewed, or one without an expiry.
  const { store } = restart({ answer: { access_token: 'new-access' } })
  await store.initializeAuth()
  // Copies the number before the refresh. Reading it from the store afterwards would compare the
  // expiry with itself.
  const { tokenExpiry } = store
  expect(await store.refreshAccessToken()).toBe('refreshed')
  expect(store).toMatchObject({ token: 'new-access', refreshToken: 'kept-refresh', tokenExpiry })
})

test('a refresh whose answer was lost is asked for again while the provider still takes the token', async () => {
  vi.useFakeTimers()
  vi.spyOn(console, 'error').mockImplementation(() => {})
  fakeService({ [USER]: player })
  const { store, tokenExchange } = restart()
  await store.initializeAuth()
  // Only the next exchange fails, as on a broken connection. The repeated one gets the usual
  // answer with "new-access".
  tokenExchange.mockRejectedValueOnce(new Error('fetch failed'))
  const refreshing = store.refreshAccessToken()
  // The second try comes after a pause on the false clock, which these two seconds cover.
  await vi.advanceTimersByTimeAsync(2000)
  expect([await refreshing, store.token]).toEqual(['refreshed', 'new-access'])
})

test('a token that lives two minutes is not renewed without end', async () => {
  vi.useFakeTimers()
  fakeService({ [USER]: player })
  // Renewed tokens live two minutes as well. A store that renews early must not take each of them
  // for one that is already due, or it would go on without a pause.
  const { store, tokenExchange } = restart({ expiresIn: 120, answer: { ...fresh, expires_in: 120 } })
  await store.initializeAuth()
  await vi.advanceTimersByTimeAsync(5 * 60_000)
  // Ten exchanges in five minutes are one in thirty seconds on average. The next line keeps the
  // test from passing because nothing was renewed at all.
  expect(tokenExchange.mock.calls.length).toBeLessThanOrEqual(10)
  expect(tokenExchange).toHaveBeenCalled()
})

/**
 * The form that PKCE uses: "+" becomes "-" and "/" becomes "_". "=" is not in the table, so the
 * empty string takes its place and the padding goes.
 */
const base64Url = (bytes: ArrayBuffer) =>
  btoa(String.fromCharCode(...new Uint8Array(bytes))).replace(/[+/=]/g, (sign) => ({ '+': '-', '/': '_' })[sign] ?? '')

/** A guest on the desktop who starts signing in; answers with the address that the browser would open. */
async function startSignIn(options = {}) {
  await useAuthenticationStore().loginWithOAuth({ userInitiated: true, ...options })
  // Takes the latest address, as a test may start several sign-ins. If none was opened, `new
  // URL('')` throws and the test fails right here.
  const [address] = vi.mocked(window.electronAPI?.openExternalAuth)?.mock.lastCall ?? ['']
  return new URL(address).searchParams
}
/**
 * Plays the browser's return to the program. The handler is taken away before it is called, so one
 * that the store sets up meanwhile is not lost.
 */
const comeBack = (query: string) => {
  const finish = window.pendingAuthCallback
  window.pendingAuthCallback = undefined
  finish?.(`kestova-desktop://callback?${query}`)
}

test('signing in sends a proof of its own and ends where the user wanted to go', async () => {
  fakeService({ [USER]: player })
  const { bridge } = fakeBridge({ tokenExchange: vi.fn<() => Promise<object>>(async () => fresh) })
  const store = useAuthenticationStore()
  sessionStorage.setItem('intended_route', '/explore?tab=players')

  const sent = await startSignIn({ signUp: true })
  // The `state` is sent back unchanged in `comeBack`; by it the store knows its own attempt.
  expect(sent.get('state')).toHaveLength(32)
  expect(sent.get('screen_hint')).toBe('signup')
  comeBack(`code=abc&state=${sent.get('state')}`)
  await vi.waitFor(() => expect(store.pendingRedirect).toBe('/explore?tab=players'))

  const [, body] = vi.mocked(bridge.tokenExchange).mock.lastCall ?? []
  // The provider sees the SHA-256 digest first and the verifier only at the exchange. Computing
  // the digest again from the verifier sent shows that the two belong together.
  const digest = await crypto.subtle.digest('SHA-256', new TextEncoder().encode(body?.['code_verifier']))
  expect(sent.get('code_challenge')).toBe(base64Url(digest))
  expect(store).toMatchObject({ isAuthenticated: true, oauthPending: false })
})

test('an answer that belongs to no attempt leaves the one under way alone', async () => {
  fakeService({ [USER]: player })
  fakeBridge({ tokenExchange: async () => fresh })
  const store = useAuthenticationStore()
  const sent = await startSignIn()
  // The foreign `state` must neither finish the attempt nor put an error in its place, since the
  // real answer may still come.
  comeBack('code=abc&state=somebody-else')
  expect(store).toMatchObject({ oauthPending: true, oauthError: null })

  // Giving up frees the page for another try, but does not forget the attempt: the right answer
  // further down still signs the player in.
  store.releaseAbandonedOAuth()
  expect(store).toMatchObject({ oauthPending: false, oauthReleased: true })
  comeBack(`code=abc&state=${sent.get('state')}`)
  await vi.waitFor(() => expect(store).toMatchObject({ isAuthenticated: true, oauthReleased: false }))
})

test('a page that was loaded anew while the browser was open still takes the answer', async () => {
  fakeService({ [USER]: player })
  fakeBridge({ tokenExchange: async () => fresh })
  const sent = await startSignIn()
  // With the handler gone and a new Pinia, nothing in memory is left, as after a reload. The
  // attempt has to be found in storage.
  window.pendingAuthCallback = undefined
  setActivePinia(createPinia())
  // The store has to exist before the browser comes back, because creating it sets up the handler
  // that `comeBack` calls.
  const store = useAuthenticationStore()
  comeBack(`code=abc&state=${sent.get('state')}`)
  await vi.waitFor(() => expect(store.isAuthenticated).toBe(true))
})

test('a refusal of the provider is told once nothing else is under way', async () => {
  fakeService({})
  fakeBridge()
  const store = useAuthenticationStore()
  const sent = await startSignIn()
  comeBack(`error=access_denied&state=${sent.get('state')}`)
  expect(store).toMatchObject({ oauthPending: false, oauthError: 'modals.login.validation.error' })
})

test('who refuses one sign-in after giving up another can start again at once', async () => {
  fakeService({})
  fakeBridge()
  const store = useAuthenticationStore()
  await startSignIn()
  // Leaves the first attempt open but released. The refusal then belongs to the second one, and
  // the first must not keep the store pending.
  store.releaseAbandonedOAuth()
  const sent = await startSignIn()
  comeBack(`error=access_denied&state=${sent.get('state')}`)
  expect(store.oauthPending).toBe(false)
})

test('a failed sign-in is told once, with a way to try again', async () => {
  fakeService({})
  fakeBridge()
  const toasts: ToastMessage[] = []
  const { off } = toastBus.add.on((message) => toasts.push(message))
  const { signIn } = useSignInPrompt()
  // Two requests to sign in must not lead to two messages about the single failure below.
  await signIn({ source: 'post' })
  await signIn({ source: 'post' })
  await nextTick()
  useAuthenticationStore().failOAuth('modals.login.validation.error')
  await nextTick()
  off()
  expect(toasts.map(({ severity }) => severity)).toEqual(['error'])

  const open = vi.mocked(window.electronAPI?.openExternalAuth)
  // Counted before the button is pressed, because the sign-ins above have opened the browser
  // already.
  const before = open?.mock.calls.length ?? 0
  toasts[0]?.action?.run()
  await vi.waitFor(() => expect(open).toHaveBeenCalledTimes(before + 1))
})

test.each([
  ['a browser that cannot reach the provider', () => {}],
  ['a desktop that opens no browser', () => fakeBridge({ openExternalAuth: () => Promise.reject(new Error('None')) })],
])('%s says so at every try', async (_, arrange) => {
  fakeService({})
  arrange()
  const toasts: ToastMessage[] = []
  const { off } = toastBus.add.on((message) => toasts.push(message))
  // Both tries end in the same error. Unless the store clears it in between, the second one would
  // be no change and nobody would be told.
  for (const tries of [1, 2]) {
    await useSignInPrompt().signIn({ source: 'feed' })
    await nextTick()
    expect(toasts).toHaveLength(tries)
  }
  off()
})

test('a sign-out ends the refresh token, and waits for no provider that is out of reach', async () => {
  vi.useFakeTimers()
  fakeService({ [USER]: player })
  const { store, tokenExchange } = restart()
  await store.initializeAuth()
  tokenExchange.mockRejectedValueOnce(new Error('fetch failed'))
  // The clock stands still here, so this would hang if the sign-out waited for the second try of
  // the revocation.
  await store.logout()
  expect(store.isGuest).toBe(true)
  // Drops the failed first call from the record but keeps the answer, so that just the repeated
  // revocation is counted below. It succeeds, and no third follows.
  tokenExchange.mockClear()
  await vi.advanceTimersByTimeAsync(5 * 60_000)
  expect(tokenExchange.mock.calls).toEqual([
    ['https://id.test/oauth/revoke', expect.objectContaining({ client_id: 'client', token: 'kept-refresh' })],
  ])
})

test('after a sign-out the next sign-in lets the user choose the account, once', async () => {
  fakeService({ [USER]: player })
  fakeBridge({ tokenExchange: async () => fresh })
  const store = useAuthenticationStore()
  await store.logout()
  expect(store.pendingRedirect).toBe('/feed')
  const sent = await startSignIn()
  expect(sent.get('prompt')).toBe('select_account')
  comeBack(`code=abc&state=${sent.get('state')}`)
  await vi.waitFor(() => expect(store.isAuthenticated).toBe(true))
  // The successful sign-in has used up the mark of the sign-out, so the next one no longer asks
  // for the account.
  expect((await startSignIn()).has('prompt')).toBe(false)
})

test('a browser whose session has ended leaves for the sign-in page only when nothing that is written here goes with it', async () => {
  vi.spyOn(console, 'error').mockImplementation(() => {})
  vi.spyOn(console, 'warn').mockImplementation(() => {})
  const signinRedirect = vi.fn<() => Promise<void>>(async () => {})
  // A silent renewal without a user gives the store no new token, so the 401 below ends in a new
  // sign-in.
  const users = { getUser: async () => undefined, signinSilent: async () => undefined, signinRedirect, settings: {} }
  vi.doMock('./oidc-manager.ts', () => ({ getUserManager: () => users }))
  fakeService({ 'POST /api/users/u2/block': 401 })
  const store = useAuthenticationStore()
  store.token = 'ended'
  const editor = effectScope()
  // The scope stands for an open editor: stopping it takes back what `useUnsaved` has registered.
  editor.run(() => useUnsaved(() => true))
  for (const isGone of [false, true]) {
    if (isGone) editor.stop()
    await expect(ask('POST /api/users/:userId/block', { userId: 'u2' })).rejects.toThrow('401')
    // With the editor open this is [true, 0]: still signed in, no redirect. Once it is closed, it
    // is [false, 1].
    expect([store.isAuthenticated, signinRedirect.mock.calls.length]).toEqual([!isGone, Number(isGone)])
  }
})

const forget = vi.fn<() => void>()
// The last value stands for two things: whether the message speaks of copying, and whether the
// session is still there after its button was pressed.
test.each([
  ['an editor would drop it', () => useDraftGuard({ isDirty: () => true }), true],
  ['it is kept by itself', () => useUnsaved(() => true), false],
  ['no later editor brings it back', () => useDraftGuard({ isDirty: () => true, forget }), false],
])('when a desktop session ends, the player copies what is written only where %s', async (_where, write, mustCopy) => {
  vi.spyOn(console, 'error').mockImplementation(() => {})
  fakeService({ 'POST /api/users/u2/block': 401 })
  restart({ answer: new Error('Token exchange failed: 400 {"error":"invalid_grant"}') })
  const store = useAuthenticationStore()
  Object.assign(store, { token: 'ended', refreshToken: 'dead' })
  const toasts: ToastMessage[] = []
  const { off } = toastBus.add.on((message) => toasts.push(message))
  const editor = effectScope()
  // Gives the guards an app to inject from without mounting a component, inside a scope that can
  // be stopped.
  createApp({}).runWithContext(() => editor.run(write))
  await expect(ask('POST /api/users/:userId/block', { userId: 'u2' })).rejects.toThrow('401')
  off()
  // Comparing the whole list also proves that exactly one message was shown.
  expect(toasts.map(({ detail }) => /copy/i.test(detail ?? ''))).toEqual([mustCopy])
  toasts[0]?.action?.run()
  await flushPromises()
  expect([store.isAuthenticated, forget.mock.calls.length]).toEqual([mustCopy, 0]) // it waits for an answer
  // Takes the guards back. Otherwise the next case would still find unsaved writing from this one.
  editor.stop()
})
