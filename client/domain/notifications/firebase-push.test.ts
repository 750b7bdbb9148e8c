/*
 * Runs the push registration against a fake phone, service and router, and checks which requests,
 * questions and links come out. The helper `start` catches the listeners that firebasePush hands
 * to the phone, so a test can play a new push token or a tap. Signing in is done by setting the
 * session's token, which the code under test watches.
 */
import { createPinia, setActivePinia } from 'pinia'
import { expect, test, vi } from 'vitest'
import type { PhonePush } from '../../core/phone/runtime.ts'
import { useAuthenticationStore } from '../../core/session/auth-store.ts'
import { finishWithSession, forgetUser } from '../../core/session/teardown.ts'
import type { AppContext } from '../../core/start.ts'
import { fakeService } from '../../test/fakes.ts'
import firebasePush from './firebase-push.ts'

const REGISTER = 'POST /api/notifications/devices'
const UNREGISTER = 'POST /api/notifications/devices/unregister'

/**
 * Calls back at once, so the listeners are in place when firebasePush returns.
 */
const onReady = (listener: () => void) => listener()
/**
 * A timer fires after the promise callbacks that are already waiting, which gives pending answers
 * time to be taken in.
 */
const answered = () => new Promise((done) => setTimeout(done))

/** Starts the client on a phone whose player allows push messages, or doesn't. */
function start({ isAllowed = true } = {}) {
  // Must come before firebasePush, which asks for the session store straight away.
  setActivePinia(createPinia())
  const listeners: Partial<Record<'refresh' | 'tap', (value: never) => void>> = {}
  const push: PhonePush = {
    requestPermission: vi.fn<PhonePush['requestPermission']>(async () => isAllowed),
    getToken: async () => 'first',
    onTokenRefresh: (listener) => (listeners.refresh = listener),
    onForegroundMessage() {},
    onBackgroundTap: (listener) => (listeners.tap = listener),
  }
  const openLink = vi.fn<(link: string) => void>()
  vi.stubGlobal('kestovaPhone', { platform: 'iOS', scheme: 'kestova://', onReady, openLink, push })
  const service = fakeService({ [REGISTER]: 204, [UNREGISTER]: 204 })
  const router = { isReady: async () => {}, push: vi.fn<(route: string) => Promise<void>>(async () => {}) }
  firebasePush({ router } as unknown as AppContext)
  return {
    push,
    openLink,
    router,
    session: useAuthenticationStore(),
    refreshToken: (token: string) => listeners.refresh?.(token as never),
    tap: (deeplink: string) => listeners.tap?.({ data: { deeplink } } as never),
    sent: () => service.calls.map(({ name, body }) => [name, JSON.parse(String(body)).token]),
  }
}

test('a phone is registered for whoever signs in, once for each token, until they sign out', async () => {
  const { session, refreshToken, sent } = start()
  session.token = 'mika'
  await vi.waitFor(() => expect(sent()).toEqual([[REGISTER, 'first']]))
  // A renewed session token runs the watcher again but sends nothing, as the phone is registered;
  // the new push token accounts for the second request.
  session.token = 'mika, renewed'
  refreshToken('second')
  await vi.waitFor(() => expect(sent()).toHaveLength(2))
  // The request is seen before its answer is handled, and logout unregisters the token noted after
  // that answer.
  await answered()
  await finishWithSession()
  expect(sent().slice(1)).toEqual([
    [REGISTER, 'second'],
    [UNREGISTER, 'second'],
  ])
})

test('a player who refuses push messages is asked again only after another sign-in', async () => {
  const { session, push, sent } = start({ isAllowed: false })
  session.token = 'mika'
  await vi.waitFor(() => expect(push.requestPermission).toHaveBeenCalledOnce())
  session.token = 'mika, renewed'
  // Without this pause the next check could pass before a second question had its chance.
  await answered()
  expect(push.requestPermission).toHaveBeenCalledOnce()
  forgetUser()
  session.token = 'ravn'
  await vi.waitFor(() => expect(push.requestPermission).toHaveBeenCalledTimes(2))
  expect(sent()).toEqual([])
})

test('a tapped message opens a page, or a link of the app, and nothing else', async () => {
  const { router, openLink, tap } = start()
  // The third link begins with a slash too, but two slashes name another host.
  for (const link of ['/post/7', 'kestova://post/7', '//evil.example', 'https://evil.example']) tap(link)
  await vi.waitFor(() => expect(router.push.mock.calls).toEqual([['/post/7']]))
  expect(openLink.mock.calls).toEqual([['kestova://post/7']])
})
