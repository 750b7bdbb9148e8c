/*
 * Runs `useReview` against a faked service and checks the review, its status and the other reviews
 * of the same game. The composable runs in an effect scope, because there is no component to own
 * its reads and listeners. Two tests change the faked answers midway, to play a review that
 * appears or is deleted.
 */
import { createPinia, setActivePinia } from 'pinia'
import { beforeEach, expect, test, vi } from 'vitest'
import { effectScope } from 'vue'
import { fakeService } from '../../test/fakes.ts'
import { useRatingApi } from '../../domain/reviews/ratings-api.ts'
import { useReview } from './use-review.ts'

const REVIEW = 'GET /api/ratings/slug/a'
/**
 * Asks for three reviews, one more than `MAX_OTHERS`. The key has to match the request exactly, so
 * it changes with that constant.
 */
const OTHERS = 'GET /api/community/browse/reviews?page=0&size=3&sort=RECENT&games=g1'

const review = (ratingId: string) => ({
  ratingId,
  rating: 4,
  createdAt: '2026-03-01T12:00:00Z',
  user: { userId: 'u1', displayName: 'ada' },
  externalGame: { externalGameId: 'g1', name: 'Saltmere' },
})
const listed = (...ids: readonly string[]) => ({ content: ids.map((id) => ({ rating: review(id) })) })

beforeEach(() => {
  setActivePinia(createPinia())
  vi.spyOn(console, 'error').mockImplementation(() => {})
})

// In the first case r1 is removed from the three. In the second it isn't among them, so r4 is cut
// off instead. In the third nothing is left, which gives an empty list rather than an error.
test.each([
  ['r1 r2 r3', 'r2 r3'],
  ['r2 r3 r4', 'r2 r3'],
  ['r1', ''],
])('of the game’s newest reviews %s, those other than r1 are shown', async (newest, shown) => {
  fakeService({ [REVIEW]: review('r1'), [OTHERS]: listed(...newest.split(' ')) })
  const { others } = effectScope().run(() => useReview('a'))!
  await vi.waitFor(() => expect(others.data?.map(({ rating }) => rating.ratingId).join(' ')).toBe(shown))
})

test('a missing review is told apart from a failed request, which can be repeated', async () => {
  const { answers } = fakeService({ [REVIEW]: 500 })
  const { review: read } = effectScope().run(() => useReview('a'))!
  await vi.waitFor(() => expect(read.status).toBe('error'))
  answers[REVIEW] = 404
  await read.load()
  expect(read.status).toBe('not-found')
  answers[REVIEW] = review('r1')
  await read.load() // the request for other reviews fails
  expect([read.status, read.data?.ratingId]).toEqual(['ok', 'r1'])
})

test('a review that is deleted in an editor over its page disappears from the page, too', async () => {
  const { answers } = fakeService({ [REVIEW]: review('r1'), 'DELETE /api/ratings/r1': {} })
  const { review: read } = effectScope().run(() => useReview('a'))!
  await vi.waitFor(() => expect(read.status).toBe('ok'))
  // Set before the deletion, because the deletion makes `useReview` read the review again, and
  // that read must already find it gone.
  answers[REVIEW] = 404
  await useRatingApi().deleteRating('r1')
  await vi.waitFor(() => expect(read.status).toBe('not-found'))
})
