/*
 * Runs watchWallClock against replaced clocks, so that hours of sleep pass within one test step.
 */
import { afterEach, expect, test, vi } from 'vitest'
import { watchWallClock } from './wall-clock.ts'

const HOUR_MS = 3_600_000

afterEach(() => {
  vi.useRealTimers()
  vi.restoreAllMocks()
})

test.each([
  ['a machine that slept, where the steady clock stands still meanwhile', { wall: HOUR_MS, steady: 500 }, 1],
  ['a machine that slept, where it runs on', { wall: HOUR_MS, steady: HOUR_MS }, 1],
  ['a clock that was set back', { wall: -HOUR_MS, steady: 500 }, 1],
  ['a host that was busy for seconds', { wall: 8_000, steady: 8_000 }, 0],
])('%s', (_, passed, leaps) => {
  // Only the interval is faked; both clocks stand still after their one change. The first of the
  // ten checks in 5,000 ms sees that change, so a leap counts once.
  vi.useFakeTimers({ toFake: ['setInterval', 'clearInterval'] })
  const wall = vi.spyOn(Date, 'now').mockReturnValue(10 * HOUR_MS)
  const steady = vi.spyOn(performance, 'now').mockReturnValue(0)
  const onLeap = vi.fn<() => void>()
  const end = watchWallClock(onLeap)
  wall.mockReturnValue(10 * HOUR_MS + passed.wall)
  steady.mockReturnValue(passed.steady)
  vi.advanceTimersByTime(5_000)
  expect(onLeap).toHaveBeenCalledTimes(leaps)
  end()
})
