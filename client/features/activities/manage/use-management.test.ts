import { createPinia, setActivePinia } from 'pinia'
import { beforeEach, expect, test, vi } from 'vitest'
import { useAuthenticationStore } from '../../../core/session/auth-store.ts'
import { useActivitiesStore } from '../../../domain/activities/activities-store.ts'
import { fakeService } from '../../../test/fakes.ts'
import { inSetup } from '../../../test/in-setup.ts'
import { useManagement } from './use-management.ts'

const replace = vi.hoisted(() => vi.fn<(path: string) => void>())
vi.mock('vue-router', () => ({ useRouter: () => ({ replace }) }))

const ID = '4b657374-6f76-4001-8000-000000000001'
const ACTIVITY = `/api/activities/${ID}`
const host = { userId: 'host', displayName: 'Ann' }
const managed = {
  id: ID,
  viewerIsHost: true,
  status: 'OPEN',
  host,
  desiredMemberCount: 4,
  joinedCount: 1,
  members: [],
  questions: [],
}
const waiting = (id: string, second: number) => ({
  id,
  status: 'QUEUED',
  createdAt: `2027-01-01T10:00:0${second}`,
  user: { userId: id, displayName: id },
})

beforeEach(() => setActivePinia(createPinia()))

test('several changes at once only load the list once, and the queue is sorted by time', async () => {
  const { answers, count } = fakeService({
    [`GET ${ACTIVITY}`]: managed,
    [`GET ${ACTIVITY}/members`]: [],
  })
  const management = inSetup(() => useManagement(ID))
  await vi.waitFor(() => expect(management.activity).toBeDefined())
  answers[`GET ${ACTIVITY}/members`] = [waiting('late', 5), waiting('first', 1), waiting('second', 1)]
  for (let arrival = 0; arrival < 20; arrival++) {
    useActivitiesStore().notifyRosterChanged(ID)
    await Promise.resolve()
  }
  await vi.waitFor(() => expect(management.queue.map(({ id }) => id)).toEqual(['first', 'second', 'late']))
  expect(count(`GET ${ACTIVITY}/members`)).toBeLessThanOrEqual(3)
})

test('an open page shows that the activity has ended when its time is up', async () => {
  const { answers } = fakeService({ [`GET ${ACTIVITY}`]: managed, [`GET ${ACTIVITY}/members`]: [] })
  const management = inSetup(() => useManagement(ID))
  await vi.waitFor(() => expect(management.activity).toBeDefined())
  answers[`GET ${ACTIVITY}`] = { ...managed, status: 'ARCHIVED' }
  useActivitiesStore().notifyRosterChanged(ID)
  await vi.waitFor(() => expect(management.isArchived).toBe(true))
})

test('a change from another window is shown after the service has refused an action', async () => {
  const { answers } = fakeService({
    [`GET ${ACTIVITY}`]: managed,
    [`GET ${ACTIVITY}/members`]: [],
    [`PATCH ${ACTIVITY}/status`]: 409,
  })
  const management = inSetup(() => useManagement(ID))
  await vi.waitFor(() => expect(management.activity).toBeDefined())
  answers[`GET ${ACTIVITY}`] = { ...managed, status: 'ARCHIVED' }
  expect(await management.setStatus('CLOSED')).toBe(false)
  await vi.waitFor(() => expect(management.isArchived).toBe(true))
})

test('other players are sent on to the activity, but not a host whose session has ended', async () => {
  const { count } = fakeService({ [`GET ${ACTIVITY}`]: { ...managed, viewerIsHost: false } })
  inSetup(() => useManagement(ID))
  await vi.waitFor(() => expect(count(`GET ${ACTIVITY}`)).toBe(1))
  await new Promise((settled) => setTimeout(settled))
  expect(replace).not.toHaveBeenCalled()
  useAuthenticationStore().setCurrentUser({ userId: 'guest', displayName: 'Ben' })
  await vi.waitFor(() => expect(replace).toHaveBeenCalledWith(`/activities/${ID}`))
})
