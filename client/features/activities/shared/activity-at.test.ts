/*
 * Checks that activityAt still finds an activity by its id when the old slug answers with 404.
 */
import { expect, test } from 'vitest'
import { fakeService } from '../../../test/fakes.ts'
import { activityAt } from './activity-at.ts'

const ID = '4b657374-6f76-4001-8000-000000000001'
const activity = {
  id: ID,
  host: { userId: 'host', displayName: 'Ann' },
  desiredMemberCount: 4,
  joinedCount: 1,
  members: [],
  questions: [],
}

test('a page finds its activity after the host has given it another address, also when it is opened again', async () => {
  const { answers } = fakeService({
    'GET /api/activities/slug/raid': activity,
    [`GET /api/activities/${ID}`]: { ...activity, slug: 'night-raid' },
  })
  const read = activityAt('raid')
  await read()
  // The first read has stored the id, so this reader asks by id from now on.
  answers['GET /api/activities/slug/raid'] = 404
  expect((await read()).slug).toBe('night-raid')
  // A new reader starts with "raid" again, gets the 404 and then uses the remembered id.
  expect((await activityAt('raid')()).slug).toBe('night-raid')
})
