import { createPinia, setActivePinia } from 'pinia'
import { beforeEach, expect, test, vi } from 'vitest'
import { announceStreamEvent } from '../../../domain/notifications/stream-events.ts'
import { fakeService } from '../../../test/fakes.ts'
import { inSetup } from '../../../test/in-setup.ts'
import { useActivityDetail } from './use-activity-detail.ts'
import { useMembership } from './use-membership.ts'

vi.mock('../../../core/session/require-auth.ts', () => ({ useRequireAuth: () => () => true }))

const ID = '4b657374-6f76-4001-8000-000000000001'
const DETAIL = `GET /api/activities/${ID}`
const activity = {
  id: ID,
  viewerStatus: null,
  host: { userId: 'host', displayName: 'Ann' },
  desiredMemberCount: 4,
  joinedCount: 1,
  members: [],
  questions: [],
}

beforeEach(() => setActivePinia(createPinia()))

async function open(answers: Parameters<typeof fakeService>[0]) {
  const service = fakeService({ [DETAIL]: activity, ...answers })
  const detail = inSetup(() => useActivityDetail(ID))
  await vi.waitFor(() => expect(detail.data).toBeDefined())
  return { ...service, detail }
}

test('what the host decides shows at once', async () => {
  const { answers, detail } = await open({})
  answers[DETAIL] = { ...activity, viewerStatus: 'JOINED' }
  announceStreamEvent({ type: 'ACTIVITY_APPLICATION_ACCEPTED', metadata: { activityId: ID } })
  await vi.waitFor(() => expect(detail.data?.viewerStatus).toBe('JOINED'))
})

test('a spot that was taken shows though the activity cannot be read anew', async () => {
  const { answers, detail } = await open({ [`POST /api/activities/${ID}/join`]: { status: 'JOINED' } })
  const membership = inSetup(() => useMembership(() => detail.data!, detail, `/activities/${ID}`))
  answers[DETAIL] = 503
  await membership.join()
  expect(detail.data?.viewerStatus).toBe('JOINED')
})
