/*
 * Runs reactions and reposts against a fake service and checks both the calls that leave and the
 * fields the post shows. Each test starts with a new store and fake timers; most press
 * synchronously, then run the timers to let pauses and answers pass. Posts are changed in place,
 * so the expectations read the same object that was pressed.
 */
import { createPinia, setActivePinia } from 'pinia'
import { beforeEach, expect, test, vi } from 'vitest'
import { effectScope } from 'vue'
import { useAuthenticationStore } from '../../../core/session/auth-store.ts'
import { fakeService } from '../../../test/fakes.ts'
import type { Post, ReactionKind } from '../post.ts'
import { usePostReactions } from './use-post-reactions.ts'
import { usePostRepost } from './use-post-repost.ts'

beforeEach(() => {
  vi.useFakeTimers()
  setActivePinia(createPinia())
  useAuthenticationStore().token = 'token'
})

const post = (fields: Partial<Post> = {}): Post => ({
  postId: 'p1',
  author: { userId: 'u1', displayName: 'Tamsin' },
  createdAt: '2026-01-01T00:00:00Z',
  media: [],
  commentCount: 0,
  likeCount: 4,
  reactionCounts: { LIKE: 3, SHOCKED: 1 },
  ...fields,
})

const sent = ({ calls }: ReturnType<typeof fakeService>) =>
  calls.map(({ name, body }) => `${name.split('/').at(-1)} ${String(body)}`)

/**
 * The composables register clean-up with their scope, so they need one outside a component;
 * stopping it stands for the screen closing.
 */
function open(listed: () => Post[] = () => []) {
  const scope = effectScope()
  const reactions = scope.run(() => ({ ...usePostReactions(listed), ...usePostRepost(listed) }))
  if (!reactions) throw new Error('no scope')
  return { ...reactions, close: () => scope.stop() }
}

/**
 * Carries no counts per kind, so those in the expectations come from the locally computed state.
 */
const answer = (reactionType: ReactionKind | null, likeCount: number) => ({
  liked: reactionType !== null,
  likeCount,
  reactionType,
})

// The second pick comes before the picker's 250 ms pause ends and cancels the first timer. FUNNY
// then SAD sends SAD alone; FUNNY twice asks for no reaction, which is already the confirmed
// state, so nothing is sent.
test.each<[string, ReactionKind[], calls: string[], counts: object]>([
  ['a change of mind', ['FUNNY', 'SAD'], ['react {"type":"SAD"}'], { LIKE: 3, SHOCKED: 1, SAD: 1 }],
  ['the same one twice', ['FUNNY', 'FUNNY'], [], { LIKE: 3, SHOCKED: 1 }],
])('picked within a moment: %s', async (_case, kinds, calls, counts) => {
  const service = fakeService({ 'PATCH /api/posts/p1/react': answer('SAD', 5) })
  const { react } = open()
  const shown = post()
  for (const kind of kinds) react(shown, kind)
  await vi.runAllTimersAsync()
  expect([sent(service), shown.reactionCounts]).toEqual([calls, counts])
})

test('the heart takes any reaction back, and the last of its kind leaves the counts', async () => {
  const service = fakeService({ 'PATCH /api/posts/p1/unlike': answer(null, 3) })
  const shown = post({ liked: true, viewerReaction: 'SHOCKED' })
  open().toggleLike(shown)
  expect(shown).toMatchObject({ liked: false, likeCount: 3, viewerReaction: null, reactionCounts: { LIKE: 3 } })
  await vi.runAllTimersAsync()
  expect(sent(service)).toEqual(['unlike {}'])
})

test('a refused reaction goes back to what the service last confirmed', async () => {
  fakeService({ 'PATCH /api/posts/p1/like': answer('LIKE', 9), 'PATCH /api/posts/p1/react': 500 })
  const { toggleLike, react } = open()
  const shown = post()
  toggleLike(shown)
  react(shown, 'SAD')
  // The like raises 4 to 5; changing it to SAD swaps the kind and leaves the total.
  expect(shown).toMatchObject({ viewerReaction: 'SAD', likeCount: 5 })
  await vi.runAllTimersAsync()
  // The refusal brings back the first answer's 9, not the local 5, with LIKE counted up from 3 to
  // 4.
  expect(shown).toMatchObject({ viewerReaction: 'LIKE', likeCount: 9, reactionCounts: { LIKE: 4, SHOCKED: 1 } })
})

test('two quick hearts reach the service in order, and the post never shows the first answer', async () => {
  const service = fakeService({
    'PATCH /api/posts/p1/like': answer('LIKE', 5),
    'PATCH /api/posts/p1/unlike': answer(null, 4),
  })
  const { toggleLike } = open()
  const seen: boolean[] = []
  // Records each write to `liked`: two from the presses and one when the last answer settles the
  // post.
  const shown = new Proxy(post(), {
    set(target, name, value) {
      if (name === 'liked') seen.push(value as boolean)
      return Reflect.set(target, name, value)
    },
  })
  toggleLike(shown)
  toggleLike(shown)
  await vi.runAllTimersAsync()
  expect([sent(service), seen]).toEqual([
    ['like {}', 'unlike {}'],
    [true, false, false],
  ])
})

test('what was picked is sent even when the screen closes at once', async () => {
  const service = fakeService({ 'PATCH /api/posts/p1/react': answer('SAD', 5) })
  const { react, close } = open()
  react(post(), 'SAD')
  // Closing clears the timer of the pause but sends the waiting pick at once.
  close()
  await vi.runAllTimersAsync()
  expect(sent(service)).toEqual(['react {"type":"SAD"}'])
})

test('a repost counts once however often it is pressed, and a refused one leaves no trace', async () => {
  const service = fakeService({ 'PATCH /api/posts/p1/repost': 500 })
  const { toggleRepost } = open()
  const shown = post()
  void toggleRepost(shown)
  void toggleRepost(shown)
  // Both presses have run up to their first wait by now; the second found a repost under way and
  // returned.
  expect(shown).toMatchObject({ reposted: true, repostCount: 1 })
  await vi.runAllTimersAsync()
  expect([service.calls.length, shown.reposted, shown.repostCount]).toEqual([1, false, undefined])
})

test('a visitor is asked to sign in, and the post stays as it is', () => {
  const service = fakeService({})
  const session = useAuthenticationStore()
  session.token = ''
  session.router = { currentRoute: { value: { fullPath: '/posts/p1' } } } as typeof session.router
  const shown = post()
  open().toggleLike(shown)
  expect([shown.liked, service.calls.length, sessionStorage.getItem('kestova_guest_intent')]).toEqual([
    undefined,
    0,
    '{"route":"/posts/p1"}',
  ])
})
