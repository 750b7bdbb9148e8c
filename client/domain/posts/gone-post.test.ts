/*
 * Checks that a deletion or a hide made through the posts api reaches an explore page that was
 * stashed earlier, and that bringing a post back takes it off the removed set.
 */
import { createPinia, setActivePinia } from 'pinia'
import { expect, test } from 'vitest'
import { exploreReturn } from '../../core/navigation/explore-return.ts'
import { fakeService } from '../../test/fakes.ts'
import { usePostsApi } from './posts-api.ts'

test('the explore page comes back without the posts that the player hid or deleted meanwhile', async () => {
  setActivePinia(createPinia())
  fakeService({ 'DELETE /api/posts/p1': 204, 'POST /api/posts/p2/hide': 204, 'DELETE /api/posts/p2/hide': 204 })
  history.replaceState({ position: 3, forward: '/posts/p1' }, '')
  exploreReturn.stash({ loadedTab: 'posts', userId: 'me', view: '{}' }, { fullPath: '/' })
  const api = usePostsApi()
  await api.deletePost('p1')
  await api.hidePost('p2')
  await api.unhidePost('p2')
  // p2 was hidden and then brought back, so p1 alone remains.
  expect(exploreReturn.take('me', '{}')?.removed).toEqual(new Set(['p1']))
})
