/*
 * Drives the follow store and the toggle built on it through a faked service, whose answers are
 * keyed by method and path. A fresh Pinia before each test keeps statuses, session and revision
 * from leaking into the next. Tests of the toggle go through a mounted component and read its
 * states and toasts, while the others call the store directly. Where timing matters, the token is
 * set or the session cleared at a chosen moment around the pending requests.
 */
import { flushPromises, mount } from '@vue/test-utils'
import { createPinia, setActivePinia } from 'pinia'
import { beforeEach, expect, test, vi } from 'vitest'
import { useAuthenticationStore } from '../../core/session/auth-store.ts'
import { useGuestGate } from '../../core/session/guest-gate.ts'
import { toastBus } from '../../core/toast/toast-bus.ts'
import { fakeService } from '../../test/fakes.ts'
import { testI18n } from '../../test/i18n.ts'
import { followStateOf, useFollowStore, useFollowToggle, type FollowStatus } from './index.ts'

/**
 * The toggle below is given okto, juno and okto again, while this key names each once, so it also
 * pins that duplicates are dropped. %2C is the encoded comma.
 */
const BATCH = 'GET /api/follows/status?userIds=okto%2Cjuno'
const status = (userId: string, more: Partial<FollowStatus> = {}): FollowStatus => ({
  userId,
  following: false,
  followedBy: false,
  outgoingRequestId: null,
  incomingRequestId: null,
  ...more,
})

beforeEach(() => setActivePinia(createPinia()))

/**
 * Runs the composable inside a component's setup, with the texts plugin installed, and gathers the
 * detail of each toast in the order in which it is said.
 */
function openToggle(options: Parameters<typeof useFollowToggle>[1] = {}) {
  let toggle!: ReturnType<typeof useFollowToggle>
  const setup = () => {
    toggle = useFollowToggle(['okto', 'juno', 'okto'], options)
    return () => null
  }
  mount({ setup }, { global: { plugins: [testI18n()] } })
  const said: (string | undefined)[] = []
  toastBus.add.on(({ detail }) => void said.push(detail))
  return { toggle, said }
}

test('a signed-out visitor is asked to sign in, and sees whom they follow once they have', async () => {
  const { calls } = fakeService({ [BATCH]: { okto: status('okto', { following: true, followedBy: true }) } })
  const session = useAuthenticationStore()
  session.router = { currentRoute: { value: { fullPath: '/feed' } } } as typeof session.router
  const { toggle } = openToggle()
  await toggle.follow('okto')
  // The click sends nothing to the service and opens the gate instead.
  expect([calls, useGuestGate().isOpen.value]).toEqual([[], true])
  // The token alone has to set off the batch read, as nothing calls the toggle again.
  session.token = 'token'
  await flushPromises()
  // Following in both directions makes CONNECTED. The answer leaves juno out, which counts as
  // NONE.
  expect([toggle.stateOf('okto'), toggle.stateOf('juno')]).toEqual(['CONNECTED', 'NONE'])
})

test('a private player is asked first, and the request can be taken back', async () => {
  const asked = status('juno', { outgoingRequestId: 'r1' })
  fakeService({
    [BATCH]: { juno: status('juno') },
    'POST /api/follows/juno': asked,
    'DELETE /api/follows/juno': status('juno'),
    'POST /api/follows/okto': 429,
  })
  useAuthenticationStore().token = 'token'
  const onFollowingChange = vi.fn<() => void>()
  const { toggle, said } = openToggle({ onFollowingChange, undoableUnfollow: () => 'Juno' })
  await flushPromises()
  await toggle.follow('juno')
  expect(toggle.stateOf('juno')).toBe('REQUESTED')
  // The same DELETE serves here to take back a request, and its toast says so although an undoable
  // unfollow is on offer.
  await toggle.unfollow('juno')
  await toggle.follow('okto')
  expect(said).toEqual([
    'Follow request sent',
    'Follow request cancelled',
    "You're following people too quickly. Wait a moment before your next follow!",
  ])
  // A request, its cancelling and a follow refused with 429 all leave the followed players as they
  // were.
  expect(onFollowingChange).not.toHaveBeenCalled()
})

test('lists load again after a change, and not for what a first look brings', async () => {
  const { answers } = fakeService({ 'GET /api/follows/status/okto': status('okto') })
  const store = useFollowStore()
  const revisionAfter = async (change: () => unknown) => {
    await change()
    return store.followRevision
  }
  const fetchOkto = () => store.fetchStatus('okto')
  // There is no earlier status to differ from, so the revision stays at 0.
  expect(await revisionAfter(fetchOkto)).toBe(0)
  answers['GET /api/follows/status/okto'] = status('okto', { incomingRequestId: 'r1' })
  // A new incoming request alone changes nobody's following, so lists need not load again.
  expect(await revisionAfter(fetchOkto)).toBe(0)
  answers['GET /api/follows/status/okto'] = status('okto', { followedBy: true })
  expect(await revisionAfter(fetchOkto)).toBe(1)
  // Settling a player whose status was never read still raises the revision, but stores no status
  // for them.
  expect(await revisionAfter(() => store.settle('unknown', { following: false }))).toBe(2)
  expect(store.getStatus('unknown')).toBeNull()
})

test('a follow whose answer was lost shows, though the service has nothing left to do', async () => {
  // Neither POST answer carries a status, so FOLLOWING can only come from the GET. A third POST
  // would get 500.
  const answers = [504, 409]
  fakeService({
    'POST /api/follows/okto': () => answers.shift() ?? 500,
    'GET /api/follows/status/okto': status('okto', { following: true }),
  })
  expect(followStateOf(await useFollowStore().follow('okto'))).toBe('FOLLOWING')
})

test('an answer for the player before is lost with the sign-out', async () => {
  fakeService({ 'GET /api/follows/status/okto': status('okto', { following: true }) })
  const store = useFollowStore()
  // Not awaited yet, so that the sign-out happens while the answer is still on its way.
  const late = store.fetchStatus('okto')
  useAuthenticationStore().clearStore()
  await late
  expect(store.getStatus('okto')).toBeNull()
})
