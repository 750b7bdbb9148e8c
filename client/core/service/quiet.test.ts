import { expect, test } from 'vitest'
import { fakeService } from '../../test/fakes.ts'
import { ask } from './ask.ts'
import { isGone } from './quiet.ts'

test.each([
  ['is done when only its answer was lost', [504, 404], true],
  ['is done when the second try is', [504, 204], true],
  ['fails when it is refused', [403], false],
  ['fails when no answer comes at all', [504, 504], false],
])('a deletion %s', async (_, statuses, expected) => {
  const left = [...statuses]
  fakeService({ 'DELETE /api/ratings/r1': () => left.shift() ?? 500 })
  expect(await isGone(() => ask('DELETE /api/ratings/:ratingId', { ratingId: 'r1' }), 'Not deleted:')).toBe(expected)
  expect(left).toEqual([])
})
