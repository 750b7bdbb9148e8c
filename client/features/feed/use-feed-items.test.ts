/*
 * Tests the feed's list against a fake service whose answers are keyed by method and address. Each
 * test opens a feed in its own effect scope, drives it through its public methods, and compares
 * the item ids in order. The tab and the blocked players are module variables that the feed reads
 * through callbacks, so a test can change them while the feed is open.
 */
import { createPinia, setActivePinia } from 'pinia'
import { beforeEach, expect, test, vi } from 'vitest'
import { effectScope } from 'vue'
import { fakeService } from '../../test/fakes.ts'
import type { Post } from '../../domain/posts/post.ts'
import type { FeedTab } from './feed-api.ts'
import { useFeedItems } from './use-feed-items.ts'

const HOME = 'GET /api/feed?limit=24&tab=FOR_YOU'
const REFRESH = `${HOME}&refresh=true`

const item = (itemId: string, authorId = 'somebody') => ({
  itemType: 'ARTICLE',
  itemId,
  authorId,
  article: { id: itemId, slug: itemId, title: itemId },
})
const repost = (itemId: string, userId: string) => ({ ...item(itemId), repostedBy: { userId, displayName: userId } })
const pageOf = (items: object[], more = {}) => ({ items, nextCursor: null, ...more })

let tab: FeedTab
const blocked = new Set<string>()
const onReplaced = vi.fn<() => void>()

function openFeed() {
  const options = {
    tab: () => tab,
    isBlocked: (id: string) => blocked.has(id),
    // With the end never near, the list doesn't fill the window by itself, and only the calls in a
    // test load pages.
    isEndNear: () => false,
    flushImpressions: async () => {},
    onReplaced,
  }
  // The composable registers timers and listeners, which need an active scope outside a component.
  const feed = effectScope().run(() => useFeedItems(options))
  if (!feed) throw new Error('no feed')
  return { ...feed, ids: () => feed.items.value.map(({ itemId }) => itemId) }
}

beforeEach(() => {
  setActivePinia(createPinia())
  tab = 'FOR_YOU'
  blocked.clear()
  onReplaced.mockClear()
  vi.spyOn(console, 'error').mockImplementation(() => {})
})

test('pages are loaded until the end, and a failed one can be loaded again', async () => {
  const service = fakeService({
    [HOME]: pageOf([item('a')], { nextCursor: 'next' }),
    [`${HOME}&cursor=next`]: 503,
  })
  const feed = openFeed()
  await feed.loadNextPage()
  await feed.loadNextPage()
  expect([feed.ids(), feed.failure.value]).toEqual([['a'], 'load'])

  service.answers[`${HOME}&cursor=next`] = pageOf([item('b')])
  // The failure is 'load' and the cursor is still 'next', so this asks for the same page again.
  await feed.retry()
  // Sends nothing, because the second page had no cursor. The three calls are the first page, the
  // failed one and its repetition.
  await feed.loadNextPage()
  expect([feed.ids(), feed.failure.value]).toEqual([['a', 'b'], undefined])
  expect(service.calls).toHaveLength(3)
})

test('a slow page of the previous tab is ignored', async () => {
  fakeService({ 'GET /api/feed?limit=24&tab=FOLLOWING': pageOf([item('followed')]) })
  // Keeps the fake service's `fetch` for the other tab, while requests for FOR_YOU wait until
  // `answerOld` is called.
  const quick = fetch
  let answerOld: ((page: Response) => void) | undefined
  vi.stubGlobal('fetch', (url: string, request: RequestInit) =>
    url.endsWith('FOR_YOU') ? new Promise<Response>((answer) => (answerOld = answer)) : quick(url, request),
  )
  const feed = openFeed()
  const old = feed.loadNextPage()
  tab = 'FOLLOWING'
  // Starts a new generation and clears `isLoading`; otherwise the next call would return at once,
  // as the old page is still loading.
  feed.reset()
  await feed.loadNextPage()
  answerOld?.(Response.json(pageOf([item('old')])))
  await old
  expect([feed.ids(), feed.isLoading.value]).toEqual([['followed'], false])
})

test("a refresh replaces the list unless it brings nothing, and can't be repeated at once", async () => {
  const service = fakeService({ [HOME]: pageOf([item('a')]), [REFRESH]: 503 })
  const feed = openFeed()
  await feed.loadNextPage()
  await feed.refreshFeed()
  expect([feed.ids(), feed.failure.value]).toEqual([['a'], 'refresh'])

  service.answers[REFRESH] = pageOf([])
  // Repeats the refresh. Its empty answer leaves the list in place and doesn't call `onReplaced`,
  // but it clears the failure and starts the cooldown.
  await feed.retry()
  expect([feed.ids(), feed.failure.value, onReplaced.mock.calls.length]).toEqual([['a'], undefined, 0])

  service.answers[REFRESH] = pageOf([item('new')])
  // Ignored because of that cooldown, so 'new' only arrives after `endCooldown`.
  await feed.refreshFeed()
  expect(feed.ids()).toEqual(['a'])
  feed.endCooldown()
  await feed.refreshFeed()
  expect([feed.ids(), onReplaced.mock.calls.length]).toEqual([['new'], 1])
})

test('a slow refresh does not undo what the player did meanwhile', async () => {
  fakeService({ [HOME]: pageOf([item('a'), item('b')]), [REFRESH]: pageOf([item('a'), item('b')]) })
  const feed = openFeed()
  await feed.loadNextPage()
  const refresh = feed.refreshFeed()
  // Takes effect at once and is recorded, since `refreshFeed` sets `isRefreshing` before it first
  // waits. Replayed on the answer a, b, the two changes give b, then mine, b.
  feed.remove(({ itemId }) => itemId === 'a')
  feed.addOwnPost({ postId: 'mine', author: { userId: 'me' } } as Post)
  await refresh
  expect(feed.ids()).toEqual(['mine', 'b'])
})

test('a new post that is added before the first page arrives is shown once', async () => {
  const post = { postId: 'mine', author: { userId: 'me', displayName: 'Me' }, media: [] as unknown } as Post
  fakeService({ [HOME]: pageOf([item('a'), { itemType: 'CONNECTION_POST', itemId: 'mine', post }]) })
  const feed = openFeed()
  const loading = feed.loadNextPage()
  // The page is still on its way and contains this post as well. `append` leaves out the page's
  // copy because the one at the top has the same `postId`.
  feed.addOwnPost(post)
  await loading
  expect(feed.ids()).toEqual(['mine', 'a'])
})

test('posts and reposts of blocked players are not shown', async () => {
  blocked.add('troll')
  fakeService({ [HOME]: pageOf([repost('a', 'troll'), item('b', 'troll'), repost('c', 'friend')]) })
  const feed = openFeed()
  await feed.loadNextPage()
  expect(feed.ids()).toEqual(['b', 'c'])
  blocked.add('friend')
  // `blocked` is a plain set, so the open list only drops the friend's repost when it is told to.
  feed.dropBlocked()
  expect(feed.ids()).toEqual(['b'])
})
