/*
 * Runs a session tracker and the session stats together on a fake clock, then checks the summary,
 * its log line and how long settling waits for unfinished cuts.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { createGepSessionTracker } from '../events/session-tracker.ts'
import { gepSessionLogLine, gepSessionSummary } from './session-report.ts'
import { createGepSessionStats } from './session-stats.ts'

beforeEach(() => vi.useFakeTimers())
afterEach(() => vi.useRealTimers())

test('a session is summed up in one line', async () => {
  const tracker = createGepSessionTracker()
  tracker.start('22730', 'Some game', '2.3.4')
  tracker.features('22730', { status: 'registered', features: [], failedAttempts: 1 })
  for (const category of ['kill', 'kill', 'ace'] as const) tracker.moment('22730', category)
  tracker.winVerdict('22730', 'recorded', 1_400)
  tracker.killDiscarded('22730')
  // 90.4 s are reported as 90, just as the lead of 1,400 ms above becomes 1 s.
  vi.advanceTimersByTime(90_400)
  const session = tracker.end('22730')
  if (!session) throw new Error('the session did not run')

  const stats = createGepSessionStats()
  const finish = stats.startCut('22730')
  finish(true)
  // The second call must change nothing, so the line below says clips=1.
  finish(true)
  // Seven kills fall under kills_5, the highest step counted.
  stats.round('22730', { kills: 7, shown: 0, missed: 'cooldown' })
  // Only the first call gives true, yet both are counted, hence paused:2.
  expect([stats.ignored('22730', 'paused'), stats.ignored('22730', 'paused')]).toEqual([true, false])
  const summary = gepSessionSummary(session, await stats.settle('22730'), { autoClipEnabled: true, paused: ['red'] })
  expect(summary).toMatchObject({ durationSec: 90, winOutcomeLeadSec: 1, overwolfPaused: ['red'] })
  expect(gepSessionLogLine(summary)).toBe(
    '[gep] session 22730 gep=2.3.4 mode=unknown features=registered (1 failed) events=0 infos=0 unparsed=0 ' +
      'moments=kill:2,ace:1 wins=recorded:1 clips=1 refused=none ignored=paused:2 ' +
      'rounds=kills_5:1,missed_cooldown:1 killsWhileDead=1 autoClip=on paused=red',
  )
})

test('the end of a session waits a minute for its last clip', async () => {
  const stats = createGepSessionStats()
  const finish = stats.startCut('1')
  // Settling starts while the cut is still running, so the clip is counted only if settle reads
  // its figures after the wait.
  const settled = stats.settle('1')
  finish(true)
  expect(await settled).toMatchObject({ clips: 1 })

  // The earlier settle dropped this game's figures, so counting starts again from zero.
  stats.startCut('1') // never finishes
  const listener = vi.fn<(value: unknown) => void>()
  void stats.settle('1').then(listener)
  await vi.advanceTimersByTimeAsync(59_999)
  expect(listener).not.toHaveBeenCalled()
  await vi.advanceTimersByTimeAsync(1)
  // A cut that hasn't finished by the time limit is left out, hence 0 clips.
  expect(listener).toHaveBeenCalledWith({ clips: 0, refusals: {}, ignored: {}, rounds: {} })
})
