/*
 * Runs a whole post list, with its viewers, notices, polling and stream news, against a faked
 * service and faked timers. A test opens a list, acts through its events or through a separate
 * posts api, and then replaces the array or advances the clock to see which values win. Records
 * are changed in place while a new read brings new objects, so the tests look at the current array
 * entry or hold on to one reactive record on purpose.
 */
import { createPinia, setActivePinia } from 'pinia'
import { beforeEach, expect, test, vi } from 'vitest'
import { nextTick, reactive, ref } from 'vue'
import { useAuthenticationStore } from '../../../core/session/auth-store.ts'
import { fakeService } from '../../../test/fakes.ts'
import { inSetup } from '../../../test/in-setup.ts'
import { announceStreamEvent } from '../../notifications/stream-events.ts'
import type { Post } from '../post.ts'
import { usePostsApi } from '../posts-api.ts'
import { usePostList } from './use-post-list.ts'

beforeEach(() => {
  // Timers are faked before a list opens, because the list starts its preparation timer during
  // setup and a real one would not follow the faked clock.
  vi.useFakeTimers()
  // Several tests have the service refuse on purpose, so error output is kept out of the test log.
  vi.spyOn(console, 'error').mockImplementation(() => {})
  setActivePinia(createPinia())
  useAuthenticationStore().token = 'token'
})

/**
 * Without a status the post is not polled. Tests that need polling pass PROCESSING.
 */
const post = (fields: Partial<Post> = {}): Post => ({
  postId: 'p1',
  author: { userId: 'u1', displayName: 'Tamsin' },
  createdAt: '2026-01-01T00:00:00Z',
  media: [],
  caption: 'First try',
  commentCount: 0,
  likeCount: 4,
  repostCount: 0,
  ...fields,
})

/**
 * The list needs a component setup for its i18n and its scope clean-up. remove filters into a new
 * array, but the records that stay are the same objects, as a screen would keep them.
 */
function open(...listed: Post[]) {
  const posts = ref(listed)
  const remove = (postId: string) => (posts.value = posts.value.filter((each) => each.postId !== postId))
  return { posts, list: inSetup(() => usePostList({ posts: () => posts.value, remove })) }
}

test('the answer to an edit never undoes what readers do meanwhile, whichever comes first', async () => {
  fakeService({
    'PATCH /api/posts/p1/like': { liked: true, likeCount: 5, reactionType: 'LIKE' },
    'PATCH /api/posts/p1/repost': { reposted: true, repostCount: 1 },
  })
  // Already reactive, so the ref around the list keeps this same proxy and changes made by the
  // list can be read from it.
  const shown = reactive(post({ likerSample: [{ userId: 'u2', displayName: 'Orrin' }] }))
  const { list } = open(shown)
  // Stands for an edit's answer from before the like: it says 4 likes and 0 comments, while the
  // record has 5 and 1 by the time it arrives. Only the caption may come through.
  const edited = post({ caption: 'Second try', liked: false, reposted: false })
  const expected = { caption: 'Second try', liked: true, likeCount: 5, reposted: true, repostCount: 1, commentCount: 1 }

  list.events.toggleLike('p1')
  list.events.toggleRepost('p1')
  list.countComments('p1', 1)
  list.events.updated(edited)
  expect(shown).toMatchObject(expected)
  await vi.runAllTimersAsync()
  expect(shown).toMatchObject(expected)
  // The same old answer once more, now after the like and the repost were answered. It has no
  // likerSample, so the list's own sample must survive the merge.
  list.events.updated(edited)
  expect(shown).toMatchObject({ ...expected, likerSample: [{ userId: 'u2' }] })
})

test('a like and a repost stay on a list that is read anew, be they under way or answered just now', async () => {
  const { answers } = fakeService({
    'PATCH /api/posts/p1/like': { liked: true, likeCount: 8, reactionType: 'LIKE' },
    'PATCH /api/posts/p1/repost': { reposted: true, repostCount: 1 },
  })
  const { posts, list } = open(post())
  const readAnew = async (fields: Partial<Post>) => {
    // New objects as a reload brings them. The tick lets the watchers carry a like or repost over
    // to the new record before it is returned.
    posts.value = [post(fields)]
    await nextTick()
    return posts.value[0]
  }
  list.events.toggleLike('p1')
  list.events.toggleRepost('p1')
  // The reload says 7 and knows nothing of the like, so the player's own one is added: 7 + 1 = 8.
  expect(await readAnew({ likeCount: 7 })).toMatchObject({ liked: true, likeCount: 8, reposted: true, repostCount: 1 })
  await vi.runAllTimersAsync()
  expect(await readAnew({ likeCount: 7 })).toMatchObject({ liked: true, likeCount: 8, reposted: true, repostCount: 1 })
  // An answered like is laid over later reads only for a while. Ten seconds on, the service's 7
  // likes and 0 reposts stand as they come.
  vi.advanceTimersByTime(10_000)
  expect(await readAnew({ likeCount: 7 }), 'taken back elsewhere').toMatchObject({ likeCount: 7, repostCount: 0 })

  answers['PATCH /api/posts/p1/like'] = 500
  list.events.toggleLike('p1')
  // The record is replaced while the like is still unanswered, so the refusal has to be undone on
  // the new record: back to its 9, not to the 7 of the old one.
  await readAnew({ likeCount: 9 })
  await vi.runAllTimersAsync()
  expect(posts.value[0]?.likeCount, 'refused').toBe(9)
})

test('a viewer goes on with the record of its post in a list that was read anew, or with its own when that lacks it', async () => {
  const { posts, list } = open(post())
  list.view('p1')
  posts.value = [post({ likeCount: 7 })]
  await nextTick()
  // Compared by identity: a viewer with an equal copy would miss later changes, which are made in
  // place.
  expect(list.viewed.value).toBe(posts.value[0])
  posts.value = []
  await nextTick()
  // The list is empty now, so find falls back to the viewer's record, which has the 7 likes of the
  // last read and goes from 0 to 2 comments.
  list.countComments('p1', 2)
  expect(list.viewed.value).toMatchObject({ likeCount: 7, commentCount: 2 })
})

test('a post that the player deletes leaves every list and viewer, wherever they did so', async () => {
  const { answers } = fakeService({ 'DELETE /api/posts/p1': 500 })
  const { posts, list } = open(post(), post({ postId: 'p2' }))
  list.view('p1')
  // Goes through an api instance of its own, so the list learns of the deletion through
  // onPostDeleted alone. A refused deletion must not be announced.
  await usePostsApi().deletePost('p1')
  expect(posts.value).toHaveLength(2)
  answers['DELETE /api/posts/p1'] = 204
  await usePostsApi().deletePost('p1')
  expect([list.viewed.value, posts.value]).toMatchObject([undefined, [{ postId: 'p2' }]])
})

test('a deleted comment leaves the card of its post', () => {
  const [tamsin, orrin] = ['Tamsin', 'Orrin'].map((displayName) => ({ userId: displayName, displayName }))
  const top = { author: tamsin!, body: 'gg' }
  const { posts, list } = open(post({ commentCount: 4, topComment: top }))
  const comment = { ...top, commentId: 'c1', createdAt: '', liked: false, likeCount: 3 }
  // Same text by another author: the count falls from 4 to 3, but the top comment stays.
  list.forgetComment('p1', 1, { ...comment, author: orrin! })
  // Same author and text, but a reply, which is never taken for the top comment. The count falls
  // to 2.
  list.forgetComment('p1', 1, { ...comment, parentCommentId: 'c2' })
  expect(posts.value[0]).toMatchObject({ commentCount: 2, topComment: top })
  list.forgetComment('p1', 2, comment)
  expect(posts.value[0]).toMatchObject({ commentCount: 0, topComment: null })
})

test('a post is asked about every three seconds until it is prepared, whatever one look answers', async () => {
  const call = 'GET /api/posts/p1'
  const preparing = { status: 'PROCESSING' }
  const { answers, count } = fakeService({ [call]: post(preparing) })
  const { posts } = open(post(preparing))
  await vi.advanceTimersByTimeAsync(3000)
  answers[call] = 500
  await vi.advanceTimersByTimeAsync(3000)
  // New records arrive between two looks. The running timer goes on, and each round picks the
  // posts to ask about when it fires. p2 has no status and is not asked about.
  posts.value = [post(preparing), post({ postId: 'p2' })]
  answers[call] = post({ status: 'PUBLISHED', title: 'Ready' })
  await vi.advanceTimersByTimeAsync(3000)
  expect(posts.value[0]).toMatchObject({ status: 'PUBLISHED', title: 'Ready' })
  await vi.advanceTimersByTimeAsync(9000)
  // Looks came at 3, 6 and 9 seconds. The third one found the post published, so the next nine
  // seconds bring none.
  expect(count(call)).toBe(3)
  posts.value = [post(preparing), post({ postId: 'p2' })]
  answers[call] = 404
  await vi.advanceTimersByTimeAsync(3000)
  expect(posts.value, 'deleted elsewhere').toMatchObject([{ postId: 'p2' }])
})

test('a look at a post that is being prepared never brings back the caption from before an edit', async () => {
  const preparing = { status: 'PROCESSING' }
  // The service can be faked after the list opens, since the first look comes three seconds later.
  const { list, posts } = open(post(preparing))
  const { answers } = fakeService({
    'GET /api/posts/p1'() {
      // The edit lands while the look is under way, so the answer below still has the old caption.
      // The check sees that the caption differs from the one it started with and drops the answer.
      list.events.updated(post({ ...preparing, caption: 'Second try' }))
      return post(preparing)
    },
  })
  await vi.advanceTimersByTimeAsync(3000)
  expect(posts.value[0]?.caption).toBe('Second try')
  // This look starts out from the new caption, so nothing differs and the answer is taken.
  answers['GET /api/posts/p1'] = post({ status: 'PUBLISHED', caption: 'Second try' })
  await vi.advanceTimersByTimeAsync(3000)
  expect(posts.value[0]?.status).toBe('PUBLISHED')
})

test('a hidden post can be brought back, and a reported one only until a moderator has acted', async () => {
  const { answers } = fakeService({
    'POST /api/posts/p1/hide': 500,
    'DELETE /api/posts/p1/hide': 204,
    'DELETE /api/content-reports/r1': 409,
  })
  const { list } = open(post())
  await list.hide('p1')
  expect(list.noticeOf('p1'), 'refused').toBeUndefined()

  answers['POST /api/posts/p1/hide'] = 204
  const hiding = list.hide('p1')
  // The hide still waits for its answer, so its notice is busy and clearNotices leaves it.
  list.clearNotices()
  await hiding
  expect(list.noticeOf('p1')).toEqual({ kind: 'hidden', busy: false })
  await list.undo('p1')
  expect(list.noticeOf('p1')).toBeUndefined()

  await list.report({ postId: 'p1', reportId: 'r1' })
  await list.undo('p1')
  // A 409 does not count as withdrawn, so undo stops before it unhides the post and puts the
  // notice back, ready for another try.
  expect(list.noticeOf('p1')).toEqual({ kind: 'reported', reportId: 'r1', busy: false })
})

test.each([
  [204, true],
  [404, true], // the answer to an earlier try was lost
  [500, false],
])('a deletion that the service answers with %i is done: %s', async (status, isDone) => {
  fakeService({ 'DELETE /api/posts/p1': status })
  expect(await usePostsApi().deletePost('p1')).toBe(isDone)
})

test('the counts of a post follow the notices that tell of them', async () => {
  fakeService({ 'GET /api/posts/p1': post({ likeCount: 5, commentCount: 1 }) })
  const { posts } = open(post())
  // The event names the post and carries no counts. The list reads the post again and takes the
  // likes too, because the player's own reaction is the same on both sides.
  announceStreamEvent({ type: 'POST_LIKED', metadata: { postId: 'p1' } })
  await vi.runAllTimersAsync()
  expect(posts.value[0]).toMatchObject({ likeCount: 5, commentCount: 1 })
})
