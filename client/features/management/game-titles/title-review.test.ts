/*
 * Tests merging two titles through the picker of `useTitleReview`, from opening it without a
 * source to the request that is sent.
 */
import { flushPromises } from '@vue/test-utils'
import { expect, test } from 'vitest'
import { fakeService } from '../../../test/fakes.ts'
import { inSetup } from '../../../test/in-setup.ts'
import { useTitleReview } from './use-title-review.ts'

const titleOf = (titleId: string) => ({ titleId, canonicalName: titleId, listings: [] })

test('of two titles, the one that was chosen first is merged into the other', async () => {
  const { calls } = fakeService({
    'GET /api/management/game-titles/review-queue?limit=10&page=0': { items: [], total: 0 },
    'POST /api/management/game-titles/old/merge-into/new': 200,
  })
  const { pick, choose, picker, isPicking } = inSetup(useTitleReview)
  pick()
  await choose(titleOf('old'))
  expect([isPicking.value, picker.value.source?.titleId]).toEqual([true, 'old'])
  // Choosing the source again must not merge it into itself: `merge` returns early and the dialog
  // stays open for the next choice.
  await choose(titleOf('old'))
  await choose(titleOf('new'))
  await flushPromises()

  expect(isPicking.value).toBe(false)
  // Reads of the queue are left out; exactly one merge, from "old" into "new", may remain.
  const merges = calls.filter(({ name }) => name.startsWith('POST'))
  expect(merges.map(({ name }) => name)).toEqual(['POST /api/management/game-titles/old/merge-into/new'])
})
