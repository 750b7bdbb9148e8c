/*
 * Checks how a spectator's view of a tournament keeps up with the service: on a timer while the
 * page is visible, not at all while it is hidden, and at once on return. The timers and the
 * visibility are faked, and the answer is swapped between the steps to show whether it has been
 * read again.
 */
import { createPinia, setActivePinia } from 'pinia'
import { expect, test, vi } from 'vitest'
import { fakeService } from '../../../test/fakes.ts'
import { inSetup } from '../../../test/in-setup.ts'
import { useBracket } from './use-bracket.ts'

const ID = '4b657374-6f76-4001-8000-000000000001'
const BRACKET = `GET /api/activities/${ID}/bracket`
const activity = { id: ID, host: { userId: 'host', displayName: 'Ann' }, desiredMemberCount: 2, joinedCount: 2 }
const ben = { id: 'p2', seedNumber: 2, user: { userId: 'ben', displayName: 'Ben' } }

function look(visibility: DocumentVisibilityState) {
  vi.spyOn(document, 'visibilityState', 'get').mockReturnValue(visibility)
  document.dispatchEvent(new Event('visibilitychange'))
  // Advancing by 0 ms lets a read that has just begun settle.
  return vi.advanceTimersByTimeAsync(0)
}

test('spectators see new results regularly, and at once when they return to the page', async () => {
  vi.useFakeTimers()
  setActivePinia(createPinia())
  const { answers, count } = fakeService({
    [`GET /api/activities/${ID}`]: { ...activity, members: [], questions: [] },
    [BRACKET]: { rounds: [], champion: null },
  })
  const state = inSetup(() => useBracket(ID))
  await vi.advanceTimersByTimeAsync(0)
  expect(state.bracket?.champion).toBeNull()

  await look('hidden')
  answers[BRACKET] = { rounds: [], champion: ben }
  await vi.advanceTimersByTimeAsync(60_000)
  // Four intervals of 15 seconds have passed, yet the first load is still the only request.
  expect(count(BRACKET)).toBe(1)
  await look('visible')
  expect(state.bracket?.champion?.id).toBe('p2')

  answers[BRACKET] = { rounds: [], champion: null }
  await vi.advanceTimersByTimeAsync(15_000)
  expect(state.bracket?.champion).toBeNull()
})
