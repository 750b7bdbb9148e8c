import { createPinia, setActivePinia } from 'pinia'
import { beforeEach, expect, test, vi } from 'vitest'
import { fakeService } from '../../test/fakes.ts'
import { announceStreamEvent } from '../notifications/stream-events.ts'
import { useActivitiesStore } from './activities-store.ts'

const ID = '4B657374-6f76-4001-8000-000000000001'
const NEWEST = 'GET /api/activities?page=0&size=12&sort=NEW'

beforeEach(() => setActivePinia(createPinia()))

test('a decision reloads the open activity, and an arrival the roster of the managed one', async () => {
  const { answers } = fakeService({ [`GET /api/activities/${ID}`]: { id: ID, viewerStatus: 'PENDING' } })
  const store = useActivitiesStore()
  await store.loadDetail(ID)
  answers[`GET /api/activities/${ID}`] = { id: ID, viewerStatus: 'JOINED' }
  announceStreamEvent({ type: 'ACTIVITY_APPLICATION_ACCEPTED', metadata: { activityId: ID } })
  expect(store.activeDetail?.viewerStatus).toBe('PENDING')
  await vi.waitFor(() => expect(store.activeDetail?.viewerStatus).toBe('JOINED'))

  store.setManageActivity(ID)
  announceStreamEvent({ type: 'ACTIVITY_MEMBER_JOINED', metadata: { activityId: 'another' } })
  expect(store.rosterRefreshTick).toBe(0)
  announceStreamEvent({ type: 'ACTIVITY_MEMBER_JOINED', metadata: { activityId: ID } })
  expect(store.rosterRefreshTick).toBe(1)
})

test('a spot that was taken shows though the activity cannot be read anew', async () => {
  const detail = `GET /api/activities/${ID}`
  const { answers } = fakeService({
    [detail]: { id: ID, viewerStatus: null },
    [`POST /api/activities/${ID}/join`]: { status: 'JOINED' },
  })
  const store = useActivitiesStore()
  await store.loadDetail(ID)
  answers[detail] = 503
  await store.joinActivity(ID)
  expect([store.activeDetail?.viewerStatus, store.detailStatus]).toEqual(['JOINED', 'error'])
})

test('the list takes one order of filters, and a changed activity shows there', async () => {
  const open = `${NEWEST}&privacy=PUBLIC&minRemainingPlayers=1`
  const { calls } = fakeService({
    [open]: { content: [{ id: ID, title: 'Old' }], page: { number: 0, totalPages: 2 } },
    [`PATCH /api/activities/${ID}`]: { id: ID, title: 'New' },
  })
  const store = useActivitiesStore()
  await store.applyPreset('coop')
  expect(calls.map(({ name }) => name)).toEqual([open])
  expect([store.activePreset, store.activeFilterCount, store.feedStatus, store.hasMore]).toEqual([
    'coop',
    2,
    'ready',
    true,
  ])
  await store.updateActivity(ID, { title: 'New' })
  expect(store.feed[0]?.title).toBe('New')

  await store.clearFilters()
  expect([store.activePreset, store.activeFilterCount, store.feedStatus]).toEqual(['all', 0, 'error'])
})
