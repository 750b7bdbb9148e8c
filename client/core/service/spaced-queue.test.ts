/*
 * Checks on a fake clock when queued tasks start, and that a rejected one doesn't hold up the
 * next.
 */
import { expect, test, vi } from 'vitest'
import { createSpacedQueue } from './spaced-queue.ts'

test('tasks keep their order and their distance, also after one failed', async () => {
  vi.useFakeTimers()
  const run = createSpacedQueue(500)
  const starts: number[] = []
  const started = performance.now()
  const task =
    (name: string, fails = false) =>
    async () => {
      starts.push(Math.round(performance.now() - started))
      await new Promise((resolve) => setTimeout(resolve, 100))
      if (fails) throw new Error(name)
      return name
    }

  const results = Promise.allSettled([run(task('first')), run(task('second', true)), run(task('third'))])
  await vi.runAllTimersAsync()
  expect((await results).map(({ status }) => status)).toEqual(['fulfilled', 'rejected', 'fulfilled'])
  // Each task takes 100 ms and the gap of 500 counts from its end: 0 + 100 + 500 = 600, then 1200.
  expect(starts).toEqual([0, 600, 1200])

  vi.advanceTimersByTime(2000)
  void run(task('later'))
  await vi.advanceTimersByTimeAsync(0)
  // The third ended at 1300; 2000 ms later the gap is long over, so nothing is added.
  expect(starts.at(-1)).toBe(3300)
})
