/*
 * Leaves a feed, changes two of its posts, and opens the feed again from what was kept. The list
 * passes from `keep` through `stash` and `take` into a new `useFeedItems`, and `makeUpFor` then
 * applies the changes made in between. The order matters: the snapshot is stashed before the posts
 * change.
 */
import { createPinia, setActivePinia } from 'pinia'
import { expect, test } from 'vitest'
import { effectScope } from 'vue'
import { usePostsApi } from '../../domain/posts/posts-api.ts'
import { fakeService } from '../../test/fakes.ts'
import { feedReturn } from './feed-return.ts'
import { useFeedItems } from './use-feed-items.ts'

const post = (postId: string) => ({
  itemType: 'CONNECTION_POST',
  itemId: postId,
  post: { postId, author: { userId: postId, displayName: postId }, createdAt: '', media: [], likeCount: 3 },
})

const open = (kept?: ReturnType<typeof feedReturn.take>) =>
  effectScope().run(() =>
    useFeedItems({
      tab: () => 'FOR_YOU',
      // The author of a post has the post's id here, so this blocks the author of p3.
      isBlocked: (userId) => userId === 'p3',
      isEndNear: () => false,
      flushImpressions: async () => {},
      onReplaced() {},
      kept: kept?.list,
    }),
  )!

test('returning to the feed shows the same place, with the changes made since', async () => {
  setActivePinia(createPinia())
  const service = fakeService({
    'GET /api/feed?limit=24&tab=FOR_YOU': { items: ['p1', 'p2', 'p3'].map(post), nextCursor: 'next' },
    'GET /api/feed?limit=24&tab=FOR_YOU&cursor=next': { items: [post('p4')], nextCursor: null },
    'POST /api/posts/p1/hide': 204,
    'PATCH /api/posts/p2/like': { liked: true, likeCount: 4, reactionType: 'LIKE' },
  })
  const left = open()
  await left.loadNextPage()
  // The history entry says that the player went forward to the same path that is passed to `stash`
  // below.
  history.replaceState({ position: 3, forward: '/posts/p1' }, '')
  const snapshot = { userId: 'me', view: 'FOR_YOU', list: left.keep()!, heights: new Map(), ownPosts: [] }
  feedReturn.stash(snapshot, { fullPath: '/posts/p1' })
  await usePostsApi().hidePost('p1')
  await usePostsApi().likePost('p2')

  const kept = feedReturn.take('me', 'FOR_YOU')
  const feed = open(kept)
  feed.makeUpFor(kept!)
  // p1 was hidden and p3 is blocked, which leaves p2 with its like: 3 became 4.
  expect(feed.items.value).toMatchObject([{ post: { postId: 'p2', likeCount: 4, viewerReaction: 'LIKE' } }])
  await feed.loadNextPage()
  expect(feed.items.value.map(({ itemId }) => itemId)).toEqual(['p2', 'p4'])
  // Only the feed that was left asked for the first page. The new one went on from the kept
  // cursor.
  expect(service.count('GET /api/feed?limit=24&tab=FOR_YOU')).toBe(1)
})
