/*
 * Checks the outbox that sends posts and keeps unsent ones in local storage for each player. A tab
 * is played by a fresh store, so whatever a second tab knows must have come through storage or
 * from the other tab. Tests steer the publish function they hand in: it succeeds, fails, never
 * answers or waits for a signal. They then look at what recall gives to the two forms, flow and
 * capture.
 */
import { flushPromises } from '@vue/test-utils'
import { createPinia, setActivePinia } from 'pinia'
import { expect, test, vi } from 'vitest'
import { useAuthenticationStore } from '../../core/session/auth-store.ts'
import { fakeBridge, fakeService } from '../../test/fakes.ts'
import { useOutbox } from './outbox.ts'

const draft = { caption: 'Look at this' }

/** A tab, or the page after a reload, which knows nothing but what was stored. */
function openTab(userId = 'ada') {
  // A new pinia shares no memory with the tab before it, while local storage stays.
  setActivePinia(createPinia())
  const session = useAuthenticationStore()
  session.token = userId
  session.currentUser = { userId, displayName: userId }
  const outbox = useOutbox()
  // Both forms write into one array, so their drafts can be checked together with the order in
  // which they came.
  const recalled: unknown[] = []
  outbox.recall('flow', (left, id) => recalled.push([id, left]))
  outbox.recall('capture', (left, id) => recalled.push([id, left]))
  return { outbox, recalled, session }
}

/**
 * The id is the same on every call, so sending this from two tabs means sending one and the same
 * post.
 */
const outgoing = (publish: () => Promise<{ status: string; post?: { postId: string } }>) =>
  ({ id: 'draft-1', form: 'flow', draft, clipCount: 1, publish }) as const

test('the program is told of a post on its way, as it asks about that before it ends', async () => {
  const setPosting = vi.fn<(isPosting: boolean) => void>()
  fakeBridge({ windowControls: { setPosting } })
  await openTab().outbox.send(outgoing(async () => ({ status: 'ok' })))
  expect(setPosting.mock.calls).toEqual([[true], [false]])
})

test('a post whose page ends on the way waits there, and another player does not see it', async () => {
  const { outbox } = openTab()
  // This publish never settles, like a page that closes midway. The send is therefore not awaited,
  // and the flush gives it time to store the draft.
  void outbox.send({ ...outgoing(() => new Promise(() => {})), id: 'cut off' })
  await flushPromises()
  expect(localStorage.getItem('kestova.outbox.ada')).toContain(draft.caption)
  const other = openTab('grace')
  await flushPromises()
  expect(other.recalled).toEqual([])
})

test('a post that nobody could show again for a month, as its capture is gone, is forgotten', async () => {
  const { outbox } = openTab()
  await outbox.send(outgoing(async () => ({ status: 'error' })))
  // 31 days on, just past the month. The clock is moved before the new tab opens, so that tab
  // already judges the age by the later date.
  vi.useFakeTimers({ now: Date.now() + 31 * 24 * 60 * 60_000 })
  const later = openTab()
  await flushPromises()
  expect(later.recalled).toEqual([])
})

test('two tabs send one post once, and neither shows it as unsent while the other sends it', async () => {
  // Refers to the latest publish call, so each call must have begun before it is answered. The
  // flushes before the answers see to that.
  let answer!: (given: { status: string }) => void
  const publish = vi.fn<() => Promise<{ status: string }>>(() => new Promise((resolve) => (answer = resolve)))
  const first = openTab()
  const sending = first.outbox.send(outgoing(publish))
  await flushPromises()
  const second = openTab()
  await flushPromises()
  expect(second.recalled).toEqual([])

  answer({ status: 'error' })
  await sending
  await flushPromises()
  // Once the first tab has failed, the second one shows the post without being reopened.
  expect(second.recalled).toEqual([['draft-1', draft]])

  const both = [first, second].map(({ outbox }) => outbox.send(outgoing(publish)))
  await flushPromises()
  answer({ status: 'ok' })
  // One of the two sends publishes and the other ends with undefined. The count of 2 is the failed
  // call from before plus this single one.
  expect([await Promise.all(both), publish.mock.calls.length]).toEqual([[{ status: 'ok' }, undefined], 2])
})

test('a post whose answer is its id alone is read for the open feeds, also when that fails at first', async () => {
  vi.useFakeTimers()
  vi.spyOn(console, 'error').mockImplementation(() => {})
  const service = fakeService({ 'GET /api/posts/post-1': 503 })
  const { outbox } = openTab()
  await outbox.send(outgoing(async () => ({ status: 'ok', post: { postId: 'post-1' } })))
  const post = { postId: 'post-1', author: { userId: 'ada', displayName: 'ada' }, media: [] }
  // The first read met a 503. From here on the service answers, and a retry within five seconds
  // must bring the whole post into the list.
  service.answers['GET /api/posts/post-1'] = post
  await vi.advanceTimersByTimeAsync(5000)
  expect(outbox.posted).toEqual([post])
})

test('a post that had to wait is not sent in the name of the next player', async () => {
  const { outbox, session } = openTab()
  const publish = vi.fn<() => Promise<{ status: string }>>()
  const sending = outbox.send(outgoing(publish))
  // The session ends in the same turn as the send, before publish has been called, so the send
  // must end without calling it.
  session.clearStore()
  expect([await sending, publish.mock.calls]).toEqual([undefined, []])
})

test('what earlier versions kept of unsent posts is found, the oldest first', async () => {
  const clips = [{ cloudClipId: 'clip-1' }]
  // Stored with the newest first, while recall has to give the oldest first.
  const flow = ['new', 'old'].map((id) => ({ id, draft: { ...draft, clips } }))
  localStorage.setItem('kestova.unsent-posts.ada', JSON.stringify(flow))
  localStorage.setItem('kestova.failed-posts.ada', JSON.stringify([{ id: 'capture-1', ...draft, game: null }]))
  // Both tabs open before either is awaited, and each must show the three posts once, whichever of
  // them reads the old entries first.
  for (const { recalled } of [openTab(), openTab()]) {
    await flushPromises()
    expect(recalled).toEqual([
      ['old', { ...draft, clips }],
      ['new', { ...draft, clips }],
      ['capture-1', { ...draft, game: null }],
    ])
  }
})
