/*
 * Compares the address that a browse call asks for: a blank search, an empty list of games and a
 * null scope leave no trace, while chosen values are trimmed and joined.
 */
import { expect, test } from 'vitest'
import { fakeService } from '../../test/fakes.ts'
import { browseReviews } from './browse.ts'

test.each([
  [{ search: '  ', games: [], scope: null }, ''],
  [
    { search: ' boats ', games: ['game-1', 'game-4'], scope: 'EVERYONE' },
    '&scope=EVERYONE&search=boats&games=game-1%2Cgame-4',
  ],
])('%o asks only for what is chosen', async (chosen, query) => {
  const service = fakeService({})
  await browseReviews({ page: 0, size: 3, sort: 'RECENT', ...chosen })
  expect(service.calls[0]?.name).toBe(`GET /api/community/browse/reviews?page=0&size=3&sort=RECENT${query}`)
})
