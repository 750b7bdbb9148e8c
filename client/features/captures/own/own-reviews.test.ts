/*
 * Checks searching, sorting and deleting in the player's own reviews against faked answers.
 * Deleting goes through the rating API, not through the composable, so the last test also shows
 * that the list follows changes made elsewhere.
 */
import { createPinia, setActivePinia } from 'pinia'
import { beforeEach, expect, test, vi } from 'vitest'
import { useAuthenticationStore } from '../../../core/session/auth-store.ts'
import { fakeService } from '../../../test/fakes.ts'
import { inSetup } from '../../../test/in-setup.ts'
import { useRatingApi } from '../../../domain/reviews/ratings-api.ts'
import { useOwnReviews } from './use-own-reviews.ts'

const OWN = 'GET /api/ratings/user/me?page=0&size=50&sort=createdAt%2Cdesc'

/**
 * The day is put after a 0, so it must have one digit.
 */
const review = (ratingId: string, rating: number, day: number, name: string, comment?: string) => ({
  ratingId,
  rating,
  comment,
  user: { userId: 'me', displayName: 'me' },
  createdAt: `2026-03-0${day}T12:00:00Z`,
  externalGame: { externalGameId: ratingId, name },
})

beforeEach(() => {
  setActivePinia(createPinia())
  vi.spyOn(console, 'error').mockImplementation(() => {})
  Object.assign(useAuthenticationStore(), { token: 'token', currentUser: { userId: 'me', displayName: 'me' } })
})

test('reviews can be searched and sorted, and stay in the list if deleting them fails', async () => {
  const { answers } = fakeService({
    [OWN]: [
      review('c', 2, 3, 'Gloamwood', 'Keep the SALT'),
      review('b', 5, 2, 'Emberwake'),
      review('a', 2, 1, 'Saltmere'),
    ],
    'DELETE /api/ratings/a': 500,
  })
  const { all, search, sort, shown } = inSetup(useOwnReviews)
  const { deleteRating } = useRatingApi()
  await vi.waitFor(() => expect(all.status).toBe('ok'))
  const ids = () => shown.value.map(({ ratingId }) => ratingId).join('')
  const orders = (['newest', 'oldest', 'highest', 'lowest'] as const).map((order) => {
    sort.value = order
    return ids()
  })
  // "c" and "a" both have 2 stars, and the newer "c" comes first in both rating orders.
  expect(orders).toEqual(['cba', 'abc', 'bca', 'cab'])
  search.value = 'salt'
  // "c" matches by its comment and "a" by its game's name. The order is still "lowest", the last
  // one set above.
  expect(ids()).toBe('ca')
  // The array is filled from left to right, so the ids are read after the deletion has ended.
  expect([await deleteRating('a'), ids()]).toEqual([false, 'ca'])
  answers['DELETE /api/ratings/a'] = 404 // an earlier try has deleted it
  expect([await deleteRating('a'), ids()]).toEqual([true, 'c'])
})
