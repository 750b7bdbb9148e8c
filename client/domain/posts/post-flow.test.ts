import { createPinia, setActivePinia } from 'pinia'
import { beforeEach, expect, test, vi } from 'vitest'
import { forgetUser } from '../../core/session/teardown.ts'
import { fakeService } from '../../test/fakes.ts'
import type { CloudClip } from '../cloud/index.ts'
import { usePostFlowStore } from './post-flow.ts'

const PUBLISH = 'POST /api/posts/clip/library'
const draft = { clips: [{ cloudClipId: 'clip-1' } as CloudClip], caption: '  ', gameName: null }
const post = { postId: 'post-1', status: 'PROCESSING', author: {} }

beforeEach(() => {
  vi.useFakeTimers()
  setActivePinia(createPinia())
  vi.spyOn(console, 'error').mockImplementation(() => {})
})

test('what could not be posted comes back to the dialog where no feed is open, and stays until it is posted', async () => {
  const service = fakeService({ [PUBLISH]: 507 })
  const flow = usePostFlowStore()
  await flow.submit(draft)
  expect([flow.visible, flow.restoreDraft, flow.pending.length]).toEqual([true, draft, 1])
  flow.close()
  expect(flow.pending).toMatchObject([{ draft, status: 'failed' }])

  await flow.submit(draft)
  service.answers[PUBLISH] = { ...post, status: 'PUBLISHED' }
  await flow.submit({ ...draft, caption: 'From the dialog that came back' })
  expect(flow.pending, 'only the draft that was closed').toHaveLength(1)
})

test('each post in the feed settles only itself', async () => {
  const service = fakeService({ [PUBLISH]: 507 })
  const flow = usePostFlowStore()
  flow.attachFeed()
  const other = { ...draft, caption: 'Another' }
  await flow.submit(draft)
  await flow.submit(other)
  expect([flow.visible, ...flow.pending.map((each) => each.draft)]).toEqual([false, other, draft])

  service.answers[PUBLISH] = { ...post, status: 'PUBLISHED' }
  const [, failed] = flow.pending
  if (!failed) throw new Error('The first draft is gone')
  await Promise.all([flow.retry(failed), flow.retry(failed)])
  expect(flow.pending.map((each) => each.draft)).toEqual([other])
  expect(service.count(PUBLISH), 'a double press sends it once').toBe(3)
  for (const each of flow.pending) flow.discard(each)
  expect(flow.pending).toEqual([])
})

test('a failed post does not replace what is being written', async () => {
  fakeService({ [PUBLISH]: 507 })
  const flow = usePostFlowStore()
  const posting = flow.submit(draft)
  flow.open()
  await posting
  expect([flow.visible, flow.restoreDraft, flow.pending.length]).toEqual([true, null, 1])
})

test('an answer after the sign-out changes nothing', async () => {
  fakeService({ [PUBLISH]: post })
  const flow = usePostFlowStore()
  const posting = flow.submit(draft)
  forgetUser()
  await posting
  expect([flow.pending, flow.justPosted, flow.visible]).toEqual([[], null, false])
})

test('every try for a post brings the same key, unless its clips were changed', async () => {
  const keys: (string | null)[] = []
  fakeService({
    [PUBLISH](request) {
      keys.push(new Headers(request.headers).get('idempotency-key'))
      return 504
    },
  })
  const flow = usePostFlowStore()
  const submit = async (clipId: string) => {
    void flow.submit({ ...draft, clips: [{ cloudClipId: clipId } as CloudClip] })
    await vi.advanceTimersByTimeAsync(1000) // a lost answer is asked for once more
  }
  for (const clipId of ['clip-1', 'clip-1', 'clip-2']) await submit(clipId)
  const [first, , , , last] = keys
  expect(keys).toEqual([first, first, first, first, last, last])
  expect(last).not.toBe(first)
})
