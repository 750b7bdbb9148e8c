/*
 * Feeds progress lines to a report on a faked clock and checks when `cpuUsage` is told, which
 * marks a late recording. `progress` comes last in each group because it sends the statistics from
 * the counters taken before it.
 */
import { expect, test, vi } from 'vitest'
import type { RecorderStatistics } from '../game-platform.ts'
import { createToolReport } from './tool-report.ts'

test('a busy machine is told only while a tenth of the pictures come late', () => {
  vi.useFakeTimers()
  const told: RecorderStatistics[] = []
  const report = createToolReport((statistics) => told.push(statistics))
  // The counters are totals, so their growth decides: 5 of 60 stays under a tenth, 6 of the next
  // 60 reaches it, then nothing is added.
  for (const lines of [
    ['frame=60', 'dup_frames=5', 'drop_frames=5'],
    ['frame=120', 'dup_frames=11', 'drop_frames=10'],
    ['frame=180', 'dup_frames=11', 'drop_frames=10'],
  ]) {
    vi.advanceTimersByTime(2_000)
    for (const line of [...lines, 'progress=continue']) report.take(line)
  }
  vi.useRealTimers()
  expect(told.map(({ cpuUsage }) => cpuUsage !== undefined)).toEqual([false, true, false])
  expect(told[1]).toMatchObject({ renderSkippedFrames: 11, renderTotalFrames: 120, outputSkippedFrames: 10 })
})

test('where pictures come at will, only a recording that falls behind the clock is late', () => {
  vi.useFakeTimers()
  const late: boolean[] = []
  const report = createToolReport(({ cpuUsage }) => late.push(cpuUsage !== undefined), 30)
  // Half of them are repeated; at last the window stands still.
  for (const frame of [60, 120, 160, 220, 220]) {
    vi.advanceTimersByTime(2_000)
    for (const line of [`frame=${frame}`, `dup_frames=${frame / 2}`, 'progress=continue']) report.take(line)
  }
  vi.useRealTimers()
  // After 6 s, 180 pictures are due and 160 are there, so 20 are late. At 8 s it is still 20, and
  // at 10 s no frame was added, so neither counts.
  expect(late).toEqual([false, false, true, false, false])
})
