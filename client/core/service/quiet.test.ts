/*
 * Plays lost answers and refusals to the helpers that delete or change something. The fake service
 * answers each call with the next status of a row, so a row describes the first try and its
 * repeat.
 */
import { expect, test } from 'vitest'
import { fakeService } from '../../test/fakes.ts'
import { ask } from './ask.ts'
import { isDone, isGone, unlessMade } from './quiet.ts'

test.each([
  ['is done when only its answer was lost', [504, 404], true],
  ['is done when the second try is', [504, 204], true],
  ['fails when it is refused', [403], false],
  ['fails when no answer comes at all', [504, 504], false],
])('a deletion %s', async (_, statuses, expected) => {
  const left = [...statuses]
  fakeService({ 'DELETE /api/ratings/r1': () => left.shift() ?? 500 })
  expect(await isGone(() => ask('DELETE /api/ratings/:ratingId', { ratingId: 'r1' }), 'Not deleted:')).toBe(expected)
  // An empty list shows that the second try was made where a row has two statuses.
  expect(left).toEqual([])
})

test.each([
  ['is made when the second try finds it so', [504, 409], true],
  ['is made when the second try makes it', [502, 200], true],
  ['fails when it was there before', [409], false],
  ['fails when the service refuses the second try', [504, 403], false],
])('a change %s', async (_, statuses, expected) => {
  const left = [...statuses]
  fakeService({ 'POST /api/users/u1/block': () => left.shift() ?? 500 })
  // A 409 counts as made only on the repeat: 504 then 409 gives true, a 409 at once gives false.
  const change = unlessMade(() => ask('POST /api/users/:userId/block', { userId: 'u1' }))
  expect(await isDone(change, 'Not made:')).toBe(expected)
  expect(left).toEqual([])
})
