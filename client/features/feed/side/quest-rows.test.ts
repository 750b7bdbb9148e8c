/*
 * Checks the state of each row for one earned goal and three open ones, seen from the feed itself.
 */
import { expect, test } from 'vitest'
import { fakeService } from '../../../test/fakes.ts'
import { questRows } from './quest-rows.ts'

const goal = (code: string, more = {}) => ({
  code,
  title: code,
  description: '',
  onboarding: true,
  current: 0,
  target: 1,
  linkRoute: '/explore',
  ...more,
})
const goals = [
  goal('TAKE_A_TOUR', { earnedAt: '2026-05-01T10:00:00Z' }),
  goal('FRIEND_OF_A_FRIEND', { linkRoute: '/feed' }),
  goal('PRO_DESIGNER'),
  goal('ASSIMILATION'),
]

test('the next step is the first one that leads to another page', () => {
  fakeService({})
  // The second goal leads to /feed, where the player already is, so the button goes to the third.
  // The fourth waits, as only one row can be next.
  expect(questRows(goals, '/feed', true).map(({ state }) => state)).toEqual(['done', 'todo', 'action', 'todo'])
  expect(questRows(goals, '/feed', false).map(({ state }) => state)).toEqual(['done', 'todo', 'todo', 'todo'])
})
