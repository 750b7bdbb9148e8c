/*
 * Feeds batch queues with numbers and compares the bodies that reach the faked service, so both
 * the contents and the split into requests are checked. Fake timers stand in for the waiting time
 * and the gap between batches.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { fakeService } from '../../test/fakes.ts'
import { createBatchQueue } from './batch-queue.ts'
import { api } from './http.ts'

const OPTIONS = {
  name: 'Test',
  send: (seen: readonly number[]) => api.request({ method: 'POST', path: '/api/seen', body: { seen } }),
}
const PACE = { batchSize: 100, gapMs: 1000, kept: 200 }

beforeEach(() => void vi.useFakeTimers())
afterEach(() => void vi.restoreAllMocks())

function serviceAnswering(answer: () => number) {
  // An answer of 0 stands for success and becomes an empty record; other numbers are sent as the
  // status.
  const { calls } = fakeService({ 'POST /api/seen': () => answer() || {} })
  // Queues of earlier files leave with the page, too.
  return () =>
    calls
      .map(({ body }) => (JSON.parse(String(body)) as { seen?: number[] }).seen)
      .filter((entries) => entries !== undefined)
}

const numbers = (count: number, first = 0) => Array.from({ length: count }, (_, index) => first + index)

test('entries leave when twenty have come together, or five seconds after', async () => {
  const sent = serviceAnswering(() => 0)
  const queue = createBatchQueue<number>(OPTIONS)
  for (const entry of numbers(19)) queue.add(entry)
  expect(sent()).toEqual([])
  // This is the twentieth entry, so 0 to 19 leave at once. The next one waits alone for the
  // interval, which began with the first entry.
  queue.add(19)
  queue.add(20)
  await vi.advanceTimersByTimeAsync(5000)
  expect(sent()).toEqual([numbers(20), [20]])
})

test('paced, they leave in batches one second apart', async () => {
  let isBusy = true
  const sent = serviceAnswering(() => (isBusy ? 503 : 0))
  vi.spyOn(console, 'warn').mockImplementation(() => {})
  const queue = createBatchQueue<number>({ ...OPTIONS, pace: PACE })
  // All 250 are added before the first refusal arrives. The 20 entries already sent then return to
  // the front, and as only 200 are kept, 0 to 49 are dropped.
  for (const entry of numbers(250)) queue.add(entry)
  await vi.advanceTimersByTimeAsync(0)
  isBusy = false
  const before = sent().length
  // Both calls come while a round is running, so they share the next one.
  const flushed = [queue.flush(), queue.flush()]
  await vi.advanceTimersByTimeAsync(3000)
  await Promise.all(flushed)
  const [first = [], second = []] = sent().slice(before)
  // What is left is 50 to 249: one batch up to 149, and a second later one that ends with 249.
  expect([first.length, second.length, second.at(-1)]).toEqual([100, 100, 249])
})

test('what waits when the page is left goes along; what is refused for good, or belongs to a past session, does not', async () => {
  const sent = serviceAnswering(() => 400)
  vi.spyOn(console, 'warn').mockImplementation(() => {})
  const queue = createBatchQueue<number>({ ...OPTIONS, pace: PACE })
  for (const entry of numbers(20)) queue.add(entry)
  // Lets the 400 arrive. It is no passing failure, so these twenty are not queued again.
  await vi.advanceTimersByTimeAsync(0)
  queue.add(20)
  queue.clear()
  // Three entries are too few to leave by themselves; hiding the page sends them.
  for (const entry of numbers(3, 21)) queue.add(entry)
  vi.spyOn(document, 'visibilityState', 'get').mockReturnValue('hidden')
  document.dispatchEvent(new Event('visibilitychange'))
  // Two more intervals pass, in which nothing may be sent a second time.
  await vi.advanceTimersByTimeAsync(10_000)
  expect(sent()).toEqual([numbers(20), numbers(3, 21)])
})
