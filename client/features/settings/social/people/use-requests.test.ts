/*
 * Checks what `useRequests` shows after an answer that works, fails or gets lost. `waiting` stands
 * for the state of the service: the incoming pages are cut from it at each request, so a refresh
 * sees what `settle` has removed. With 60 requests and pages of 50, the oldest one is only found
 * if both pages are read.
 */
import { createPinia, setActivePinia } from 'pinia'
import { beforeEach, expect, test } from 'vitest'
import { fakeService } from '../../../../test/fakes.ts'
import { inSetup } from '../../../../test/in-setup.ts'
import { useRequests } from './use-requests.ts'

const ACCEPT = 'POST /api/connections/requests/r59/accept'
const listOf = (side: string, page: number) => `GET /api/connections/requests/${side}?page=${page}&size=50`

/** All open requests. The service returns the newest first, so the oldest one is on the second page. */
let waiting: { requestId: string; userId: string; displayName: string; createdAt: string }[]
/**
 * Page 1 asks for places 50 to 99 and so gets the ten requests from r50 to r59.
 */
const pageOf = (page: number) => () => ({ content: waiting.slice(page * 50, (page + 1) * 50) })

async function openRequests() {
  const service = fakeService({
    [listOf('incoming', 0)]: pageOf(0),
    [listOf('incoming', 1)]: pageOf(1),
    [listOf('outgoing', 0)]: { content: [] },
    [ACCEPT]: () => (settle(), 200),
  })
  const requests = inSetup(useRequests)
  await requests.read.refresh()
  return { ...service, requests }
}
/**
 * Makes a new array, so `old` in the last test still holds all 60.
 */
const settle = () => (waiting = waiting.filter(({ requestId }) => requestId !== 'r59'))

beforeEach(() => {
  setActivePinia(createPinia())
  // Each request is one minute older than the one before, so r0 is the newest and r59 the oldest.
  waiting = Array.from({ length: 60 }, (_none, place) => ({
    requestId: `r${place}`,
    userId: `u${place}`,
    displayName: `Player ${place}`,
    createdAt: new Date(Date.UTC(2026, 0, 1, 0, -place)).toISOString(),
  }))
})

// After 504 and 404 the refreshed list lacks r59, which leaves 59. After 500 nothing was settled,
// so 60 stay.
test.each([
  [59, 'has worked', () => (settle(), 200)],
  [59, 'has worked, but its answer is lost', () => (settle(), 504)],
  [59, 'comes after the request was withdrawn', () => (settle(), 404)],
  [60, 'is refused', () => 500],
])('sixty requests are open, the oldest first; %i are left when accepting one %s', async (left, _what, answer) => {
  const { requests, answers } = await openRequests()
  const [longest] = requests.incoming
  expect([requests.incoming.length, longest?.requestId]).toEqual([60, 'r59'])
  answers[ACCEPT] = answer
  await requests.accept(longest!)
  expect([requests.incoming.length, requests.busy.size]).toEqual([left, 0])
})

test('an answered request does not return with a list that was loaded before', async () => {
  const { requests, answers } = await openRequests()
  const old = waiting
  await requests.accept(requests.incoming[0]!)
  // This page still contains r59, as if it had been loaded before the answer.
  answers[listOf('incoming', 1)] = { content: old.slice(50) }
  await requests.read.refresh()
  expect(requests.incoming).toHaveLength(59)
})
