import { flushPromises, mount, shallowMount } from '@vue/test-utils'
import { createPinia, setActivePinia } from 'pinia'
import { beforeEach, expect, test, vi } from 'vitest'
import { nextTick, ref } from 'vue'
import { noteBreak, noteReturn } from '../../core/service/connection.ts'
import { useAuthenticationStore } from '../../core/session/auth-store.ts'
import { readDraft } from '../../core/session/kept-drafts.ts'
import { fakeService } from '../../test/fakes.ts'
import { testI18n } from '../../test/i18n.ts'
import { draftFor } from './comment-drafts.ts'
import type { Comment } from './comment.ts'
import CommentPanel from './CommentPanel.vue'
import CommentThread from './CommentThread.vue'
import { createTalk } from './talk.ts'
import { useCommentComposer } from './use-comment-composer.ts'

beforeEach(() => void setActivePinia(createPinia()))

const comment = (commentId: string, more: Partial<Comment> = {}): Comment => ({
  commentId,
  author: { userId: 'u1', displayName: 'okto_9' },
  body: commentId,
  createdAt: `2026-03-04T12:00:0${commentId.length}Z`,
  liked: false,
  likeCount: 2,
  ...more,
})
const onPost = (id: string) => ({ type: 'POST' as const, id })
const firstPage = '?page=0&size=20'
const pageOf = (comments: Comment[], totalComments: number) => ({
  content: comments,
  page: { number: 0, totalPages: 1, totalElements: comments.length },
  totalComments,
})

/** The comments a, b (with three replies) and c under the post "p1". */
async function openTalk(answers: Parameters<typeof fakeService>[0] = {}) {
  const service = fakeService({
    [`GET /api/posts/p1/comments${firstPage}`]: pageOf(
      [comment('a'), comment('b', { replyCount: 3 }), comment('c')],
      6,
    ),
    ...answers,
  })
  const talk = createTalk(onPost('p1'))
  await talk.loadMore()
  const find = (id: string) => talk.comments.find(({ commentId }) => commentId === id) as Comment
  return { service, talk, find, ids: () => talk.comments.map(({ commentId }) => commentId).join('') }
}

test.each([
  ['deleted', {}, 4, 'ac', 2],
  ['kept', 500, 0, 'abc', 6],
])('a comment that the service has %s', async (_, answer, went, left, count) => {
  const { talk, find, ids } = await openTalk({ 'DELETE /api/posts/p1/comments/b': answer })
  const deletion = talk.discard(find('b'))
  expect([ids(), talk.count()]).toEqual(['ac', 2])
  expect(await deletion).toBe(went)
  expect([ids(), talk.count()]).toEqual([left, count])
})

test('a like shows at once, is sent once, and goes back when it is refused', async () => {
  const { service, talk, find } = await openTalk({ 'PATCH /api/posts/p1/comments/a/like': 500 })
  const like = talk.toggleLike('a')
  void talk.toggleLike('a')
  expect(find('a')).toMatchObject({ liked: true, likeCount: 3 })
  await like
  expect(find('a')).toMatchObject({ liked: false, likeCount: 2 })
  expect(service.count('PATCH /api/posts/p1/comments/a/like')).toBe(1)
})

test('an answer to a reply hangs on the comment at the top, and its mention is written once', async () => {
  const created = comment('new', { parentCommentId: 'b' })
  const { service, talk, find } = await openTalk({ 'POST /api/posts/p1/comments': created })
  const { draft, replyTo, post } = useCommentComposer(
    () => talk,
    () => {},
  )
  draft.value.text = ' well '
  replyTo(find('a'))
  replyTo(comment('r', { parentCommentId: 'b', author: { userId: 'u2', displayName: 'juno' } }))
  expect(draft.value.text).toBe('@juno well ')
  await post()
  const sent = service.calls.findLast(({ name }) => name.startsWith('POST'))
  expect(JSON.parse(String(sent?.body))).toEqual({ body: '@juno well', parentCommentId: 'b' })
  const thread = talk.repliesTo(find('b'))
  expect([thread.shown().length, find('b').replyCount, talk.count()]).toEqual([1, 4, 7])
  expect(draft.value).toMatchObject({ text: '', replyTo: undefined })
})

test('a half-written answer is still one when its post is opened again, and after a restart', async () => {
  const session = useAuthenticationStore()
  Object.assign(session, { token: 'ada', currentUser: { userId: 'ada', displayName: 'ada' } })
  const { talk, find } = await openTalk()
  useCommentComposer(
    () => talk,
    () => {},
  ).replyTo(find('a'))
  mount(CommentPanel, {
    props: { target: talk.target },
    global: { plugins: [testI18n()], mocks: { $route: {} } },
  }).unmount()
  const stored = { text: '@okto_9 ', replyTo: { commentId: 'a' } }
  expect(draftFor(talk.target)).toMatchObject(stored)
  expect(readDraft({ userId: 'ada', thing: 'comment drafts', id: 'POST/p1' })).toMatchObject(stored)
})

test('an answer to a comment that was deleted meanwhile can be posted as a comment of its own', async () => {
  const { service, talk, find } = await openTalk()
  const { draft, replyTo, post } = useCommentComposer(
    () => talk,
    () => {},
  )
  draft.value.text = 'well'
  replyTo(find('a'))
  await post()
  expect(draft.value).toMatchObject({ text: 'well', replyTo: undefined, problem: 'parentGone' })
  service.answers['POST /api/posts/p1/comments'] = comment('new', { body: 'well' })
  await post()
  expect([talk.comments[0]?.body, draft.value.text]).toEqual(['well', ''])
})

test('under a post that was deleted meanwhile, nobody is asked to try again', async () => {
  const { talk } = await openTalk()
  const { draft, post } = useCommentComposer(
    () => talk,
    () => {},
  )
  draft.value.text = 'well'
  await post()
  expect(draft.value).toMatchObject({ text: 'well', problem: 'targetGone' })

  const panel = mount(CommentPanel, {
    props: { target: onPost('gone') },
    global: { plugins: [testI18n()], mocks: { $route: {} } },
  })
  await flushPromises()
  expect(panel.text()).toContain('Post not found')
  expect(panel.text()).not.toContain('Retry')
  panel.unmount()
})

test('a comment that somebody else deletes leaves the list when its replies are asked for', async () => {
  const { talk, find, ids } = await openTalk()
  talk.repliesTo(find('b')).nextStep()?.run()
  await flushPromises()
  expect([ids(), talk.count()]).toEqual(['ac', 2])
})

test('what is written stays with its post, and so does a late answer', async () => {
  const { talk } = await openTalk({ 'POST /api/posts/p1/comments': comment('mine') })
  const other = createTalk(onPost('p2'))
  const shown = ref(0)
  const { draft, post } = useCommentComposer(
    () => [talk, other][shown.value] ?? talk,
    () => {},
  )
  draft.value.text = 'for the first'
  const posting = post()
  shown.value = 1
  expect(draft.value.text).toBe('')
  draft.value.text = 'for the second'
  await posting
  expect([draftFor(onPost('p1')).text, draft.value.text, other.comments.length]).toEqual(['', 'for the second', 0])
})

test('what another tab adds to a comment that is on its way becomes the next one', async () => {
  const { talk } = await openTalk({ 'POST /api/posts/p1/comments': comment('mine') })
  const { draft, post } = useCommentComposer(
    () => talk,
    () => {},
  )
  draft.value.text = 'gg'
  const { id } = draft.value
  const posting = post()
  draft.value.text = 'gg, and thanks'
  await posting
  expect(draft.value).toMatchObject({ text: 'gg, and thanks', isPosting: false })
  expect(draft.value.id).not.toBe(id)
})

test('a comment whose answer was lost is written once, with the words of the last try', async () => {
  vi.spyOn(console, 'error').mockImplementation(() => {})
  vi.useFakeTimers()
  const WRITE = 'POST /api/posts/p1/comments'
  const made = new Map<string, Comment>()
  let isLost = true
  const { service, talk } = await openTalk({
    [WRITE]({ headers, body }) {
      const key = new Headers(headers).get('idempotency-key') ?? ''
      const { body: text } = JSON.parse(String(body)) as { body: string }
      made.set(key, made.get(key) ?? comment(`c${made.size}`, { body: text }))
      return isLost ? 504 : (made.get(key) ?? 404)
    },
    'DELETE /api/posts/p1/comments/c0': 204,
  })
  const { draft, post } = useCommentComposer(
    () => talk,
    () => {},
  )
  draft.value.text = 'Frist'
  void post()
  await vi.advanceTimersByTimeAsync(1000)
  expect([draft.value.problem, made.size, service.count(WRITE)]).toEqual(['postError', 1, 2])
  isLost = false
  talk.add(comment('c0', { body: 'Frist' })) // as if the comments had been read anew
  draft.value.text = 'First'
  await post()
  expect([talk.comments[0]?.body, service.count('DELETE /api/posts/p1/comments/c0')]).toEqual(['First', 1])
  expect(talk.comments.some(({ commentId }) => commentId === 'c0')).toBe(false)
  vi.useRealTimers()
})

test('a comment that turns up in the list though its answer was lost is no draft any more', async () => {
  vi.spyOn(console, 'error').mockImplementation(() => {})
  const me = { userId: 'me', displayName: 'mirelle' }
  useAuthenticationStore().currentUser = me
  const earlier = comment('a', { author: me, body: 'gg' })
  const { talk } = await openTalk({ 'POST /api/posts/p1/comments': 500 })
  talk.add(earlier)
  const { draft, post } = useCommentComposer(
    () => talk,
    () => {},
  )
  draft.value.text = 'gg'
  await post()
  talk.add(comment('other'))
  await nextTick()
  expect(draft.value.text, 'what was said before is another one').toBe('gg')
  talk.add(comment('later', { author: me, body: 'gg' }))
  await nextTick()
  expect(draft.value).toMatchObject({ text: '', problem: undefined })
})

test('after a restart, what was posted without an answer is no draft any more, and other words leave it alone', async () => {
  vi.spyOn(console, 'error').mockImplementation(() => {})
  const me = { userId: 'me', displayName: 'mirelle' }
  const session = useAuthenticationStore()
  const WRITE = 'POST /api/posts/p1/comments'
  const start = async () => {
    session.clearStore()
    session.setCurrentUser(me)
    const { service, talk } = await openTalk({ [WRITE]: comment('mine', { author: me, body: 'gg' }) })
    const compose = () =>
      useCommentComposer(
        () => talk,
        () => {},
      )
    return { service, talk, ...compose() }
  }
  const first = await start()
  vi.useFakeTimers()
  first.service.answers[WRITE] = 504
  first.draft.value.text = 'gg'
  void first.post()
  await vi.advanceTimersByTimeAsync(1000)
  vi.useRealTimers()

  const second = await start()
  expect(second.draft.value).toMatchObject({ text: 'gg', problem: 'postError' })
  second.draft.value.text = 'Well played'
  await second.post()
  expect(second.service.calls.map(({ name }) => name).filter((name) => !name.startsWith('GET'))).toEqual([WRITE, WRITE])

  second.draft.value.text = 'gg'
  second.service.answers[WRITE] = 500
  await second.post()
  const third = await start()
  third.talk.add(comment('mine', { author: me, body: 'gg', createdAt: '2027-01-01T00:00:00Z' }))
  await nextTick()
  expect(third.draft.value.text).toBe('')
})

test('a comment that is still on its way when its dialog closes is counted', async () => {
  const service = fakeService({ 'POST /api/posts/p1/comments': comment('late') })
  const pinia = createPinia()
  useAuthenticationStore(pinia).token = 'token'
  const counted = vi.fn<(targetId: string) => void>()
  const dialog = mount(CommentThread, {
    props: { visible: true, postId: 'p1', onCommentAdded: counted },
    global: {
      plugins: [pinia, testI18n()],
      mocks: { $route: {} },
      stubs: { KestovaModal: { template: '<div><slot /></div>' } },
    },
  })
  draftFor(onPost('p1')).text = 'late'
  await flushPromises()
  await dialog.get('form').trigger('submit')
  dialog.unmount()
  await flushPromises()
  expect(service.count('POST /api/posts/p1/comments')).toBe(1)
  expect(counted.mock.calls).toEqual([['p1']])
})

test('the comments are read again for another target or after a break, not when the screen around them changes', async () => {
  const service = fakeService({ [`GET /api/posts/p2/comments${firstPage}`]: pageOf([], 0) })
  const panel = shallowMount(CommentPanel, {
    props: { target: onPost('p1') },
    global: { plugins: [createPinia(), testI18n()] },
  })
  await panel.setProps({ target: onPost('p1') })
  await panel.setProps({ target: onPost('p2') })
  await flushPromises()
  noteBreak()
  noteReturn()
  await flushPromises()
  expect(service.calls.map(({ name }) => name)).toEqual([
    `GET /api/posts/p1/comments${firstPage}`,
    `GET /api/posts/p2/comments${firstPage}`,
    `GET /api/posts/p2/comments${firstPage}`,
  ])
  panel.unmount()
})

test('what others write appears while the comments are open, under its comment, too', async () => {
  const replies = 'GET /api/posts/p1/comments/b/replies?page=0&size=10'
  const reply = (id: string) => comment(id, { parentCommentId: 'b' })
  const { service, talk, find, ids } = await openTalk({ [replies]: pageOf([reply('r')], 1) })
  const thread = talk.repliesTo(find('b'))
  thread.nextStep()?.run()
  await flushPromises()

  const newer = [comment('new'), comment('a'), comment('b', { replyCount: 4 })]
  service.answers[`GET /api/posts/p1/comments${firstPage}`] = pageOf(newer, 7)
  service.answers[replies] = pageOf([reply('r'), reply('rr')], 2)
  await talk.refresh()
  expect([ids(), talk.count(), find('b').replyCount]).toEqual(['newab', 7, 4])
  expect(
    talk
      .repliesTo(find('b'))
      .shown()
      .map(({ commentId }) => commentId),
  ).toEqual(['r', 'rr'])
})

test('a comment that is posted while the others are read again stays in the list', async () => {
  const { service, talk, ids } = await openTalk()
  const reading = talk.refresh()
  service.answers[`GET /api/posts/p1/comments${firstPage}`] = pageOf([comment('mine'), comment('a')], 2)
  talk.add(comment('mine'))
  await reading
  await flushPromises()
  expect(ids()).toBe('minea')
})

test('a like stays when the comments were read just before it', async () => {
  const LIKE = 'PATCH /api/posts/p1/comments/a/like'
  const { service, talk, find } = await openTalk({ [LIKE]: { liked: true, likeCount: 3 } })
  const like = talk.toggleLike('a')
  const reading = talk.refresh()
  const liked = comment('a', { liked: true, likeCount: 3 })
  service.answers[`GET /api/posts/p1/comments${firstPage}`] = pageOf([liked], 1)
  await Promise.all([like, reading])
  await flushPromises()
  expect(find('a')).toMatchObject({ liked: true, likeCount: 3 })
})

test('a deleted reply is not counted again by an answer that was on its way', async () => {
  const { service, talk, find } = await openTalk()
  service.answers['DELETE /api/posts/p1/comments/r'] = () => {
    service.answers[`GET /api/posts/p1/comments${firstPage}`] = pageOf([comment('b', { replyCount: 2 })], 3)
    return 204
  }
  const reading = talk.refresh()
  await talk.discard(comment('r', { parentCommentId: 'b' }))
  await reading
  await flushPromises()
  expect([find('b').replyCount, talk.count()]).toEqual([2, 3])
})

test('a like on a reply stays when the replies are read before the service has stored it', async () => {
  const replies = 'GET /api/posts/p1/comments/b/replies?page=0&size=10'
  const reply = comment('r', { parentCommentId: 'b' })
  const { talk, find } = await openTalk({
    [replies]: pageOf([reply], 1),
    'PATCH /api/posts/p1/comments/r/like': { liked: true, likeCount: 3 },
  })
  const thread = talk.repliesTo(find('b'))
  thread.nextStep()?.run()
  await flushPromises()
  const { fetch } = globalThis
  let store: (() => void) | undefined
  vi.stubGlobal('fetch', async (url: string, request: RequestInit) => {
    if (request.method === 'PATCH') await new Promise<void>((resolve) => (store = resolve))
    return fetch(url, request)
  })
  const like = talk.toggleLike('r')
  await talk.refresh()
  store?.()
  await like
  expect(thread.find('r')).toMatchObject({ liked: true, likeCount: 3 })
})
