import { expect, test, vi } from 'vitest'
import type { RecorderStatistics } from '../game-platform.ts'
import { createToolReport } from './tool-report.ts'

test('a busy machine is told only while pictures come late', () => {
  vi.useFakeTimers()
  const told: RecorderStatistics[] = []
  const report = createToolReport((statistics) => told.push(statistics))
  for (const lines of [
    ['frame=60', 'dup_frames=1', 'drop_frames=0'],
    ['frame=120', 'dup_frames=11', 'drop_frames=0'],
    ['frame=180', 'dup_frames=11', 'drop_frames=0'],
  ]) {
    vi.advanceTimersByTime(2_000)
    for (const line of [...lines, 'progress=continue']) report.take(line)
  }
  vi.useRealTimers()
  expect(told.map(({ cpuUsage }) => cpuUsage !== undefined)).toEqual([false, true, false])
  expect(told[1]).toMatchObject({ renderSkippedFrames: 11, renderTotalFrames: 120, outputSkippedFrames: 0 })
})
