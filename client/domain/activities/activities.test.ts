/*
 * Runs the activities store against a fake service and announced stream events. One test follows
 * the roster counter, the other takes the feed through a preset, an update and the clearing of its
 * filters.
 */
import { createPinia, setActivePinia } from 'pinia'
import { beforeEach, expect, test } from 'vitest'
import { fakeService } from '../../test/fakes.ts'
import { announceStreamEvent } from '../notifications/stream-events.ts'
import { useActivitiesStore } from './activities-store.ts'

const ID = '4B657374-6f76-4001-8000-000000000001'
/**
 * Calls are compared by their whole address, so the order of the parameters matters, as does the
 * feed's page size of 12.
 */
const NEWEST = 'GET /api/activities?page=0&size=12&sort=NEW'

const activity = {
  id: ID,
  title: 'Old',
  host: { userId: 'host', displayName: 'Ann' },
  desiredMemberCount: 4,
  joinedCount: 1,
  members: [],
  questions: [],
}

beforeEach(() => setActivePinia(createPinia()))

test('whoever comes or goes reloads the roster of the managed activity alone', () => {
  const store = useActivitiesStore()
  store.setManageActivity(ID)
  announceStreamEvent({ type: 'ACTIVITY_MEMBER_JOINED', metadata: { activityId: 'another' } })
  expect(store.rosterRefreshTick).toBe(0)
  announceStreamEvent({ type: 'ACTIVITY_MEMBER_JOINED', metadata: { activityId: ID } })
  announceStreamEvent({ type: 'ACTIVITY_ROSTER_CHANGED', metadata: { activityId: ID } })
  announceStreamEvent({ type: 'ACTIVITY_ROSTER_CHANGED', metadata: { activityId: ID } })
  // Every matching event counts, even the same one twice in a row.
  expect(store.rosterRefreshTick).toBe(3)
})

test('the list takes one order of filters, and a changed activity shows there', async () => {
  const open = `${NEWEST}&privacy=PUBLIC&minRemainingPlayers=1`
  const { calls } = fakeService({
    [open]: { content: [activity], page: { number: 0, totalPages: 2 } },
    [`PATCH /api/activities/${ID}`]: { ...activity, title: 'New' },
  })
  const store = useActivitiesStore()
  await store.applyPreset('coop')
  expect(calls.map(({ name }) => name)).toEqual([open])
  // The preset sets privacy and free places, hence two filters. Page 0 of 2 leaves more to load.
  expect([store.activePreset, store.activeFilterCount, store.feedStatus, store.hasMore]).toEqual([
    'coop',
    2,
    'ready',
    true,
  ])
  await store.updateActivity(ID, { title: 'New' })
  expect(store.feed[0]?.title).toBe('New')

  await store.clearFilters()
  // The fake has no answer for the unfiltered list, so this load fails. The status is `error`
  // although an earlier load succeeded, because a reload starts afresh.
  expect([store.activePreset, store.activeFilterCount, store.feedStatus]).toEqual(['all', 0, 'error'])
})
