/*
 * Tests the block store and its dialog where timing matters: a list overtaken by a block, answers
 * that arrive after a sign-out, and a block that fails before it succeeds. `holdCalls` keeps each
 * request open until the test answers it by method and path, which makes the order of answers
 * certain.
 */
import { flushPromises, mount } from '@vue/test-utils'
import { createPinia, setActivePinia } from 'pinia'
import { beforeEach, expect, test, vi } from 'vitest'
import { useAuthenticationStore } from '../../core/session/auth-store.ts'
import { toastBus } from '../../core/toast/toast-bus.ts'
import { fakeService, SERVICE } from '../../test/fakes.ts'
import { testI18n } from '../../test/i18n.ts'
import { useFollowStore } from '../follows/index.ts'
import { requestBlock } from './block-dialog.ts'
import { useBlockStore } from './block-store.ts'
import BlockUserDialogHost from './BlockUserDialogHost.vue'

const LIST = 'GET /api/users/me/blocked'
const BLOCK = 'POST /api/users/okto/block'
const okto = { userId: 'okto', displayName: 'okto_9' }

/**
 * A dialog that is closed, or on its way out, does not count.
 */
const dialog = () => document.querySelector('[role=dialog][data-state=open]')

beforeEach(() => setActivePinia(createPinia()))

/** Calls wait until the test answers them, in the order that it likes. */
function holdCalls() {
  fakeService({})
  // Holds one waiting call per name: a repeated request takes the place of the earlier one, so
  // answer that first.
  const waiting = new Map<string, (response: Response) => void>()
  vi.stubGlobal(
    'fetch',
    (url: string, { method }: RequestInit) =>
      new Promise((resolve) => waiting.set(`${method} ${url.replace(SERVICE, '')}`, resolve)),
  )
  // Answering a name that nobody asked for does nothing, and the mistake shows only in later
  // expectations.
  return async (name: string, status = 200, body: unknown = null) => {
    waiting.get(name)?.(Response.json(body, { status }))
    await flushPromises()
  }
}

test('a list that was on its way while somebody was blocked is read again', async () => {
  const answer = holdCalls()
  const store = useBlockStore()
  void store.fetchBlocked()
  void store.block('okto')
  await answer(BLOCK)
  // This empty list was requested before the block, so the store drops it and asks again. That is
  // why `blockedUsers` is still null below.
  await answer(LIST, 200, [])
  expect([store.isBlocked('okto'), store.blockedUsers]).toEqual([true, null])
  await answer(LIST, 200, [okto])
  expect([store.isBlocked('okto'), store.blockedUsers]).toEqual([true, [okto]])
})

test('what was under way at the sign-out changes nothing for the next player', async () => {
  const answer = holdCalls()
  const store = useBlockStore()
  const block = store.block('okto')
  void store.fetchBlocked()
  // Ends the session while both calls are open. The block then answers false, although the service
  // accepted it, and the list is thrown away.
  useAuthenticationStore().clearStore()
  await answer(BLOCK)
  await answer(LIST, 200, [okto])
  expect([await block, store.isBlocked('okto'), store.blockedUsers]).toEqual([false, false, null])
})

async function press(name: string) {
  const buttons = [...(dialog()?.querySelectorAll('button') ?? [])]
  buttons.find(({ textContent }) => textContent.trim() === name)?.click()
  await flushPromises()
}

test('a block is asked about once, can be tried again, and ends the friendship', async () => {
  const answer = holdCalls()
  const friends = {
    userId: 'okto',
    following: true,
    followedBy: true,
    outgoingRequestId: null,
    incomingRequestId: null,
  }
  const follows = useFollowStore()
  follows.statusCache = { okto: friends }
  const said: (string | undefined)[] = []
  toastBus.add.on(({ detail }) => void said.push(detail))
  const onBlocked = vi.fn<() => void>()
  // Attached to the document because `dialog` searches there.
  mount(BlockUserDialogHost, { global: { plugins: [testI18n()] }, attachTo: document.body })

  // The second request replaces the first, so only the question about okto_9 is left.
  requestBlock({ userId: 'juno', displayName: 'Juno' })
  requestBlock(okto, { onBlocked })
  await flushPromises()
  expect(dialog()?.textContent).toContain('Block okto_9?')
  await press('Block')
  // Pressed while the block is still under way, so it must have no effect.
  await press('Cancel')
  await answer(BLOCK, 429)
  // The refusal leaves the dialog open and the friendship untouched.
  expect([dialog() !== null, follows.getStatus('okto')]).toEqual([true, friends])
  await press('Block')
  await answer(BLOCK)
  // Two attempts were made, but only the one that succeeded calls back.
  expect([dialog(), follows.getStatus('okto')?.following, onBlocked.mock.calls.length]).toEqual([null, false, 1])
  expect(said).toEqual(["You're doing that too quickly. Wait a moment and try again.", 'You blocked okto_9.'])
})
