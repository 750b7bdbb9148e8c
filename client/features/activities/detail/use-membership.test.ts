/*
 * Checks that a player's membership and the loaded activity stay in step when the host decides,
 * when a reload fails and when joining is refused. Each test opens the activity through a faked
 * service and then swaps the answer to the same request to play a later state. The last one
 * follows a started application through the guard that holds back navigation.
 */
import { createPinia, setActivePinia } from 'pinia'
import { beforeEach, expect, test, vi } from 'vitest'
import { leaveDrafts } from '../../../core/navigation/draft-guard.ts'
import { toastBus } from '../../../core/toast/toast-bus.ts'
import { announceStreamEvent } from '../../../domain/notifications/stream-events.ts'
import { fakeService } from '../../../test/fakes.ts'
import { inSetup } from '../../../test/in-setup.ts'
import { useActivityDetail } from './use-activity-detail.ts'
import { useMembership } from './use-membership.ts'

// The check for a signed-in player passes here, so the tests need no session.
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
  // The activity must be there first: until then, notifications are ignored, and the memberships
  // below would get undefined.
  await vi.waitFor(() => expect(detail.data).toBeDefined())
  return { ...service, detail }
}

test('a decision of the host is shown at once', async () => {
  const { answers, detail } = await open({})
  answers[DETAIL] = { ...activity, viewerStatus: 'JOINED' }
  // The id has to match the loaded activity, or useActivityDetail ignores the event.
  announceStreamEvent({ type: 'ACTIVITY_APPLICATION_ACCEPTED', metadata: { activityId: ID } })
  await vi.waitFor(() => expect(detail.data?.viewerStatus).toBe('JOINED'))
})

test("a spot that the player got is shown even if the activity can't be loaded again", async () => {
  const { answers, detail } = await open({ [`POST /api/activities/${ID}/join`]: { status: 'JOINED' } })
  const membership = inSetup(() => useMembership(() => detail.data!, detail, `/activities/${ID}`))
  // Reloading fails from here on, so the new status can only come from the answer to the join.
  answers[DETAIL] = 503
  await membership.join()
  expect(detail.data?.viewerStatus).toBe('JOINED')
})

// Joining fails in both cases. The activity as it is loaded afterwards differs too: one that has
// begun gives a specific reason, the other a general message.
test.each([
  ['has begun meanwhile', { hasBegun: true }, 409, 'The tournament has begun, so nobody can join it any more.'],
  ['can still be joined', {}, 503, 'Something went wrong. Please try again.'],
])("a player who can't join a tournament that %s gets one message with the reason", async (_, now, status, told) => {
  vi.spyOn(console, 'error').mockImplementation(() => {})
  const { answers, detail } = await open({ [`POST /api/activities/${ID}/join`]: status })
  const membership = inSetup(() => useMembership(() => detail.data!, detail, `/activities/${ID}`))
  answers[DETAIL] = { ...activity, status: 'OPEN', ...now }
  const toasts: (string | undefined)[] = []
  const { off } = toastBus.add.on(({ detail: text }) => void toasts.push(text))
  await membership.join()
  // The bus is shared beyond this test, so the listener is removed.
  off()
  expect(toasts).toEqual([told])
})

test("leaving a started application must be confirmed, but not if it can't be sent any more", async () => {
  const questions = [{ id: 'why', prompt: 'Why?' }]
  const { answers, detail } = await open({ [DETAIL]: { ...activity, status: 'OPEN', questions } })
  const membership = inSetup(() => useMembership(() => detail.data!, detail, `/activities/${ID}`))
  void membership.apply()
  membership.answer(membership.answers.value![0]!, 'For the raid')
  // Stands for the navigation, which must not run while the guard is asking.
  const go = vi.fn<() => void>()
  void leaveDrafts(go)
  expect([membership.guard.isAsking, go.mock.calls.length]).toEqual([true, 0])
  // Closes the question and stays, so that a second one would be noticed below.
  membership.guard.keep()

  // The answer is still there, but a closed activity takes no applications, so leaving goes ahead
  // at once without a question.
  answers[DETAIL] = { ...activity, status: 'CLOSED', questions }
  await detail.refresh()
  void leaveDrafts(go)
  expect([membership.guard.isAsking, go.mock.calls.length]).toEqual([false, 1])
})
