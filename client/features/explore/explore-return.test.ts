/*
 * Checks that a list stashed on leaving the explore page is given back on return, but no longer
 * once a playlist or review of the player has changed through its API store.
 */
import { createPinia, setActivePinia } from 'pinia'
import { expect, test } from 'vitest'
import { exploreReturn } from '../../core/navigation/explore-return.ts'
import { usePlaylistApi } from '../../domain/playlists/playlists-api.ts'
import { useRatingApi } from '../../domain/reviews/ratings-api.ts'
import { fakeService } from '../../test/fakes.ts'

const comeBack = () => exploreReturn.take('me', '{}')

test.each([
  ['playlists', () => usePlaylistApi().deletePlaylist('p1')],
  ['reviews', () => useRatingApi().updateRating('r1', { rating: 2 })],
])('after the player has changed one of their %s, the list is loaded again on return', async (loadedTab, change) => {
  setActivePinia(createPinia())
  const rating = { ratingId: 'r1', rating: 2, user: { userId: 'me', displayName: 'me' } }
  fakeService({ 'DELETE /api/playlists/p1': 204, 'PATCH /api/ratings/r1': rating })
  history.replaceState({ position: 3, forward: '/p1' }, '')
  const leave = () => exploreReturn.stash({ loadedTab, userId: 'me', view: '{}' }, { fullPath: '/' })
  leave()
  // Shows that the stash works without a change. Otherwise, the last expectation would also pass
  // if nothing had ever been stashed.
  expect(comeBack()).toBeDefined()
  leave()
  await change()
  expect(comeBack()).toBeUndefined()
})
