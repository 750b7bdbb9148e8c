/*
 * Drives the overload watch on fake timers and checks both when it reports and what is answered. A
 * helper feeds it growing counters second by second and collects each verdict, which the tests
 * then compare or pass on.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { answerOverload, createLoadPressure, describeOverload } from './load-pressure.ts'

beforeEach(() => void vi.useFakeTimers())
afterEach(() => void vi.useRealTimers())

/** Sends one record a second; each says how many of its 100 pictures were skipped. */
function watch(seconds: readonly { cpu: number; render?: number; encoder?: number }[]) {
  const pressure = createLoadPressure()
  const sums = { render: 0, encoder: 0, total: 0 }
  // The first record only gives the counters a starting point. The 11 seconds after it push it out
  // of the 10-second window, so it is not counted as a sample.
  pressure.record({ renderSkippedFrames: 0, renderTotalFrames: 0, outputSkippedFrames: 0, outputTotalFrames: 0 })
  vi.advanceTimersByTime(11_000)
  return seconds.map(({ cpu, render = 0, encoder = 0 }) => {
    // The recorder's counters only grow, so the skips of each second are added to running sums.
    sums.render += render
    sums.encoder += encoder
    sums.total += 100
    vi.advanceTimersByTime(1_000)
    return pressure.record({
      cpuUsage: cpu,
      renderSkippedFrames: sums.render,
      renderTotalFrames: sums.total,
      outputSkippedFrames: sums.encoder,
      outputTotalFrames: sums.total,
    })
  })
}

test('two bad seconds are forgiven, three are an overload, also when the threads take turns', () => {
  // Render skips are 15%, 0% and 12%, encoder skips 0%, 20% and 0%: one of them is over 10% in
  // every second, but neither is throughout.
  const [, second, third] = watch([
    { cpu: 20, render: 15 },
    { cpu: 30, encoder: 20 },
    { cpu: 20, render: 12 },
  ])
  expect([second, third?.tripped, third?.takingTurns]).toEqual([undefined, ['render', 'encoder'], true])
})

test('a starved graphics card is relieved by an idle processor, everything else by less work', () => {
  const starved = watch(Array.from({ length: 3 }, () => ({ cpu: 30, encoder: 25 }))).at(-1)
  const busy = watch(Array.from({ length: 3 }, () => ({ cpu: 95, encoder: 25 }))).at(-1)
  if (!starved || !busy) throw new Error('both are overloads')
  expect(describeOverload(starved)).toContain('sustained encoder pressure — lowest over 3 samples: cpu 30%')
  expect(answerOverload(starved, { tier: 0, leavableEncoder: 'obs_nvenc_h264_tex' })).toBe('software-encoder')
  expect(answerOverload(starved, { tier: 0, leavableEncoder: undefined })).toBe('lighter')
  // With the processor at 95% it trips too, so the software encoder is ruled out although the
  // hardware one could be left.
  expect(answerOverload(busy, { tier: 1, leavableEncoder: 'obs_nvenc_h264_tex' })).toBe('lighter')
  expect(answerOverload(busy, { tier: 2, leavableEncoder: undefined })).toBe('disable')
})
