/*
 * Tests useIntegrationConnect through a mounted screen. openScreen signs a player in, fakes the
 * service and hands out the composable with a count of reads of the player; comeBack and
 * sendResult then play the return to the window and the service's answer. With a fake bridge the
 * consent page opens outside, without one this page is left for it. Toasts of all tests gather in
 * one array, emptied before each.
 */
import { flushPromises, mount } from '@vue/test-utils'
import { createPinia } from 'pinia'
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { useAuthenticationStore } from '../../core/session/auth-store.ts'
import { toastBus } from '../../core/toast/toast-bus.ts'
import { fakeBridge, fakeService } from '../../test/fakes.ts'
import { testI18n } from '../../test/i18n.ts'
import { useIntegrationConnect } from './integration-connect.ts'

const CONSENT = 'https://platform.test/agree'
const toasts: string[] = []
toastBus.add.on(({ detail = '' }) => void toasts.push(detail))

beforeEach(() => {
  toasts.length = 0
  vi.spyOn(console, 'error').mockImplementation(() => {})
})
// A fake clock or a stubbed location must not reach the next test.
afterEach(() => {
  vi.useRealTimers()
  vi.unstubAllGlobals()
})

function openScreen(options: Parameters<typeof useIntegrationConnect>[0] = {}) {
  const service = fakeService({
    'GET /api/users/ada/integrations/discord/connect?mobile=false': { redirectUrl: CONSENT },
    'GET /api/users/ada/integrations/minecraft/connect?mobile=false': { redirectUrl: CONSENT },
    'GET /api/users/authorized': { userId: 'ada', displayName: 'Ada', discordProfile: { username: 'ada' } },
  })
  let accounts: ReturnType<typeof useIntegrationConnect> | undefined
  const component = {
    setup() {
      const session = useAuthenticationStore()
      session.token = 'ada'
      session.currentUser = { userId: 'ada', displayName: 'Ada' }
      accounts = useIntegrationConnect(options)
      return () => null
    },
  }
  mount(component, { global: { plugins: [testI18n(), createPinia()] } })
  if (!accounts) throw new Error('the screen did not open')
  return { accounts, readsOfUser: () => service.count('GET /api/users/authorized') }
}

const comeBack = () => window.dispatchEvent(new Event('focus'))
const sendResult = (query: string) =>
  window.dispatchEvent(new CustomEvent('kestova:integration-returned', { detail: query }))

test('the desktop reads the player anew when they come back, and again when the result follows', async () => {
  const openExternalAuth = vi.fn<(address: string) => Promise<void>>(async () => {})
  fakeBridge({ openExternalAuth })
  const onUserRefreshed = vi.fn<() => void>()
  const { accounts, readsOfUser } = openScreen({ onUserRefreshed })
  await accounts.connect('discord')
  // A result for another platform neither ends the waiting nor causes a read.
  sendResult('steam_connected=true')
  await flushPromises()
  expect([openExternalAuth.mock.calls, accounts.isLinking('discord'), readsOfUser()]).toEqual([[[CONSENT]], true, 0])

  comeBack()
  await flushPromises()
  expect([accounts.isLinking('discord'), readsOfUser()]).toEqual([false, 1])
  // The first return ended the linking but left the result listener in place, so the result causes
  // a second read. The focus after it adds none, as its listener runs only once per attempt.
  sendResult('discord_connected=true')
  comeBack()
  await flushPromises()
  expect([readsOfUser(), onUserRefreshed.mock.calls.length]).toEqual([2, 2])
})

// The columns are the platform, the answer, the toasts and the owner named in the modal. A code
// with a text for its platform is translated, one without is shown as it is, and no code gives the
// platform's general text.
test.each([
  ['discord', 'error=access_denied', ['access_denied'], false],
  ['minecraft', 'error=access_denied', ['Minecraft sign-in was cancelled.'], false],
  ['discord', '', ['Failed to process Discord account action'], false],
  ['discord', 'error=account_already_linked&linkedUsername=bo', [], 'bo'],
] as const)('a refused link of %s with "%s" is told', async (platform, answer, told, linkedTo) => {
  fakeBridge()
  const { accounts, readsOfUser } = openScreen()
  await accounts.connect(platform)
  sendResult(`${platform}_connected=false&${answer}`)
  // The platform is let go only after the toast or modal is set, so both can be checked from here
  // on.
  await vi.waitFor(() => expect(accounts.isLinking(platform)).toBe(false))
  expect(toasts).toEqual(told)
  // Gives false while the modal is hidden and the name once it shows, so one value checks both.
  expect(accounts.alreadyLinkedVisible.value && accounts.alreadyLinkedUsername.value).toBe(linkedTo)
  expect(readsOfUser()).toBe(0)
})

test('nobody who stays away is waited for without end', async () => {
  fakeBridge()
  const { accounts, readsOfUser } = openScreen()
  // connect sets the timer, so the fake clock has to be in place before it.
  vi.useFakeTimers()
  await accounts.connect('discord')
  await vi.advanceTimersByTimeAsync(180_000)
  expect([accounts.isLinking('discord'), readsOfUser()]).toEqual([false, 1])
})

test('a browser leaves the page only once its drafts are settled', async () => {
  vi.stubGlobal('electronAPI', undefined)
  const assign = vi.fn<(address: string) => void>()
  vi.stubGlobal('location', { assign })
  const questions: (() => void)[] = []
  // This leavePage only keeps the function it is given, as a page does while it asks about drafts.
  // The address is opened when the test calls that function.
  const { accounts } = openScreen({ leavePage: (go) => questions.push(go) })
  await accounts.connect('discord')
  expect(assign).not.toHaveBeenCalled()
  questions[0]?.()
  expect(assign).toHaveBeenCalledWith(CONSENT)
})
