/*
 * Drives the post flow store together with the outbox and `postOnce` behind it, and looks at what
 * the player would see and what reached the service. `fakeService` answers by route, and a test
 * swaps an entry of `answers` between tries to turn a refusal into a success. Unsent drafts live
 * in localStorage while store state lives in Pinia, so a fresh Pinia over the same storage stands
 * in for a reload. Where a lost answer is asked for again, the clock is faked and has to be moved
 * by hand.
 */
import { flushPromises } from '@vue/test-utils'
import { createPinia, setActivePinia } from 'pinia'
import { beforeEach, expect, test, vi } from 'vitest'
import { useAuthenticationStore } from '../../core/session/auth-store.ts'
import { fakeBridge, fakeService } from '../../test/fakes.ts'
import type { CloudClip } from '../cloud/index.ts'
import { useOutbox } from './outbox.ts'
import { usePostFlowStore } from './post-flow.ts'

const PUBLISH = 'POST /api/posts/clip/library'
const EDIT = 'PATCH /api/posts/post-1'
/**
 * The blank caption is trimmed only for the request. The draft itself keeps its two spaces, so it
 * can be compared as it was written.
 */
const draft = { clips: [{ cloudClipId: 'clip-1' } as CloudClip], caption: '  ', gameName: null }
/**
 * Having an `author`, it counts as a whole post: the outbox puts it into `posted` at once, without
 * reading it by its id first.
 */
const post = { postId: 'post-1', status: 'PROCESSING', author: { userId: 'ada', displayName: 'ada' }, media: [] }

function signIn(userId: string) {
  const session = useAuthenticationStore()
  session.token = userId
  session.currentUser = { userId, displayName: userId }
}

/** As after a reload. */
async function openAnew(userId: string) {
  setActivePinia(createPinia())
  // Comes before the flow store is made, whose `recall` looks for the current player's drafts
  // straight away.
  signIn(userId)
  const flow = usePostFlowStore()
  // Each draft is given back inside a lock of its own, so `pending` fills only after some promises
  // have settled.
  await flushPromises()
  return flow
}

beforeEach(() => {
  vi.useFakeTimers()
  localStorage.clear()
  setActivePinia(createPinia())
  vi.spyOn(console, 'error').mockImplementation(() => {})
})

test('what could not be posted comes back to the dialog where no feed is open, and stays until it is posted', async () => {
  const service = fakeService({ [PUBLISH]: 507, [EDIT]: post })
  const flow = usePostFlowStore()
  await flow.submit(draft)
  expect([flow.visible, flow.restoreDraft, flow.pending.length]).toEqual([true, draft, 1])
  // Closing forgets which failed post the dialog showed, so the next submit gets a new id and this
  // draft stays behind as a second entry.
  flow.close()
  expect(flow.pending).toMatchObject([{ draft, status: 'failed' }])

  await flow.submit(draft)
  service.answers[PUBLISH] = { ...post, status: 'PUBLISHED' }
  // The second failure reopened the dialog, so this submit takes over that post's id and settles
  // it: of two waiting entries one is left.
  await flow.submit({ ...draft, caption: 'From the dialog that came back' })
  expect(flow.pending, 'only the draft that was closed').toHaveLength(1)
})

test('each post in the feed settles only itself', async () => {
  const service = fakeService({ [PUBLISH]: 507, [EDIT]: post })
  const flow = usePostFlowStore()
  // With a feed open, a failure is only listed in `pending`: no toast, and the dialog stays shut.
  flow.attachFeed()
  const other = { ...draft, caption: 'Another' }
  await flow.submit(draft)
  await flow.submit(other)
  expect([flow.visible, ...flow.pending.map((each) => each.draft)]).toEqual([false, other, draft])

  service.answers[PUBLISH] = { ...post, status: 'PUBLISHED' }
  const [, failed] = flow.pending
  if (!failed) throw new Error('The first draft is gone')
  // The first call replaces the entry with a "posting" one before it waits for anything. The
  // second then no longer finds its object in `pending` and returns, which makes two submits and
  // one retry: three requests.
  await Promise.all([flow.retry(failed), flow.retry(failed)])
  expect(flow.pending.map((each) => each.draft)).toEqual([other])
  expect(service.count(PUBLISH), 'a double press sends it once').toBe(3)
  // `discard` assigns a new array each time, so this loop keeps running over the one it began
  // with.
  for (const each of flow.pending) flow.discard(each)
  expect(flow.pending).toEqual([])
})

test.each([
  [409, 'clip-1 clip-2', true], // one of them is posted: which ones to take out is up to the player
  [404, 'clip-2', false],
])('trying again after %i does not send the same clips for ever', async (refusal, left, isChosenAnew) => {
  const both = ['clip-1', 'clip-2'].map((id) => ({ cloudClipId: id, gameName: `Game of ${id}` }) as CloudClip)
  // Only clip-2 can be looked up. After the 404, clip-1 is therefore dropped from the draft.
  const service = fakeService({ [PUBLISH]: refusal, 'GET /api/cloud-clips/clip-2': { cloudClipId: 'clip-2' } })
  const flow = usePostFlowStore()
  flow.attachFeed()
  await flow.submit({ ...draft, clips: both, gameName: 'Game of clip-1' })
  service.answers[PUBLISH] = post
  const [failed] = flow.pending
  if (failed) await flow.retry(failed)
  expect(failed?.draft.clips.map(({ cloudClipId }) => cloudClipId).join(' ')).toBe(left)
  // The chosen game belonged to clip-1. Once that clip is out, `gameOfPost` falls back to the game
  // of the first clip left, "Game of clip-2".
  expect(failed?.draft.gameName).toBe(`Game of ${left.split(' ')[0]}`)
  expect([flow.visible, flow.pending.length]).toEqual(isChosenAnew ? [true, 1] : [false, 0])
})

test('a failed post does not replace what is being written', async () => {
  fakeService({ [PUBLISH]: 507 })
  const flow = usePostFlowStore()
  // Not awaited: `submit` has closed the dialog by the time it returns, and `open` then stands for
  // the player starting another post while this one is under way.
  const posting = flow.submit(draft)
  flow.open()
  await posting
  expect([flow.visible, flow.restoreDraft, flow.pending.length]).toEqual([true, null, 1])
})

test('an answer after the sign-out shows nothing, and leaves nothing to post again', async () => {
  fakeService({
    [PUBLISH]() {
      // Signs out while the request is being answered. The outbox still removes the stored draft,
      // because its list was bound to ada before sending, but it then answers undefined, so
      // nothing is shown.
      useAuthenticationStore().clearStore()
      return post
    },
  })
  const flow = await openAnew('ada')
  await flow.submit(draft)
  expect([flow.pending, useOutbox().posted, flow.visible]).toEqual([[], [], false])
  expect((await openAnew('ada')).pending).toEqual([])
})

test('what could not be posted is there again after a reload, for its own player', async () => {
  const service = fakeService({ [PUBLISH]: 507 })
  await (await openAnew('ada')).submit({ ...draft, caption: 'Written by Ada' })
  expect((await openAnew('grace')).pending).toEqual([])
  const flow = await openAnew('ada')
  const [left] = flow.pending
  expect(left).toMatchObject({ status: 'failed', draft: { caption: 'Written by Ada', clips: draft.clips } })
  service.answers[PUBLISH] = post
  if (left) await flow.retry(left)
  // The order matters: `posted` is read from the present Pinia before `openAnew` replaces it with
  // an empty one.
  expect([useOutbox().posted[0]?.postId, (await openAnew('ada')).pending]).toEqual(['post-1', []])
})

test('what another tab has posted since is no longer held up here', async () => {
  fakeService({ [PUBLISH]: 507 })
  signIn('mirelle')
  const flow = usePostFlowStore()
  await flow.submit(draft)
  const key = 'kestova.outbox.mirelle'
  localStorage.setItem(key, '[]')
  // Browsers send this event only to the other tabs, so a change made here has to be announced by
  // hand.
  window.dispatchEvent(new StorageEvent('storage', { key }))
  expect(flow.pending).toEqual([])
})

test('a clip that still holds in the cloud what was cut out of it is not posted', async () => {
  const service = fakeService({ [PUBLISH]: post })
  // While clip-1 cannot be settled, `postCloudClips` gives up before it publishes, hence no
  // request at all. Once the map is cleared, the clip settles under a new id, and that is the id
  // to be posted.
  const settled = new Map([['clip-1', { ok: false, status: 0 }]])
  const settleCloudClip = async (id: string) => settled.get(id) ?? { ok: true, status: 200, cloudClipId: `new-${id}` }
  fakeBridge({ media: { settleCloudClip } })
  const flow = usePostFlowStore()
  await flow.submit(draft)
  expect([service.calls.length, flow.pending.length]).toEqual([0, 1])
  settled.clear()
  await flow.submit(draft)
  expect(JSON.parse(String(service.calls[0]?.body))).toMatchObject({ cloudClipIds: ['new-clip-1'] })
})

test('a post that was made though its answer was lost gets the words of the next try', async () => {
  const service = fakeService({ [PUBLISH]: 504, [EDIT]: { ...post, caption: 'Better' } })
  const flow = usePostFlowStore()
  const submit = async (caption: string) => {
    // Awaiting this would hang, as the pause before the second request ends only when the next
    // line moves the clock.
    void flow.submit({ ...draft, caption })
    await vi.advanceTimersByTimeAsync(1000)
  }
  await submit('First')
  service.answers[PUBLISH] = { ...post, caption: 'First' }
  await submit('Better')
  // The last request is the edit, not the publishing: the service answered with the earlier post,
  // so `postOnce` sent the new words after it.
  expect(JSON.parse(String(service.calls.at(-1)?.body))).toEqual({ caption: 'Better' })
  expect([useOutbox().posted[0]?.caption, flow.pending]).toEqual(['Better', []])
})

test('a post that was made though its answer was lost makes way when its clip was cut since', async () => {
  let version = 1
  fakeBridge({
    media: {
      // `cloudLinkedAt` serves as the version of the clip's file, so raising `version` looks like
      // a cut between the two tries.
      settleCloudClip: async (id: string) => ({ ok: true, status: 200, cloudClipId: id, cloudLinkedAt: version }),
    },
  })
  const made: string[] = []
  const service = fakeService({
    [PUBLISH](request) {
      const key = new Headers(request.headers).get('idempotency-key') ?? ''
      // Like a service that makes one post per key: a repeated key finds its earlier post, and the
      // first try counts as made although it is answered with 504.
      if (!made.includes(key)) made.push(key)
      return version === 1 ? 504 : { ...post, postId: `post-${made.indexOf(key) + 1}` }
    },
    'GET /api/posts/by-user/ada?page=0&size=50': { content: [post] },
    'DELETE /api/posts/post-1': 204,
  })
  // Someone must be signed in, since the recent posts are asked for by the player's id.
  const flow = await openAnew('ada')
  const submit = async () => {
    void flow.submit(draft)
    await vi.advanceTimersByTimeAsync(1000)
  }
  await submit()
  version = 2
  await submit()
  // The second try gets post-1 back under the old key and finds it among the recent posts. It is
  // deleted, and a new key makes post-2.
  expect([useOutbox().posted[0]?.postId, service.count('DELETE /api/posts/post-1')]).toEqual(['post-2', 1])
})

test('every try for a post brings the same key, unless its clips were changed', async () => {
  const keys: (string | null)[] = []
  fakeService({
    [PUBLISH](request) {
      keys.push(new Headers(request.headers).get('idempotency-key'))
      return 504
    },
  })
  // No feed is open, so each failure reopens the dialog and all three submits share one outbox id.
  // The key follows the clip ids instead.
  const flow = usePostFlowStore()
  const submit = async (clipId: string) => {
    void flow.submit({ ...draft, clips: [{ cloudClipId: clipId } as CloudClip] })
    await vi.advanceTimersByTimeAsync(1000) // a lost answer is asked for once more
  }
  for (const clipId of ['clip-1', 'clip-1', 'clip-2']) await submit(clipId)
  // Three submits with two requests each give six keys: places 0 to 3 belong to clip-1, 4 and 5 to
  // clip-2.
  const [first, , , , last] = keys
  expect(keys).toEqual([first, first, first, first, last, last])
  expect(last).not.toBe(first)
})
