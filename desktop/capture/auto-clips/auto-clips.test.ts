/*
 * Plays a recorded match through the real event service and the automatic clips, and checks which
 * cuts they ask for. `playMatch` joins the two, replaces the recorder and the library with arrays
 * that note each call, and returns them for the assertions. Time is faked, so a test moves the
 * clock past the events it needs and then looks at what was noted. Fake timers must be in place
 * before `playMatch` reads the clock.
 */
import { mkdtempSync, rmSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { fileURLToPath } from 'node:url'
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { startGepService, type GepService } from '../events/game-event-service.ts'
import { watchPackageEvents } from '../events/package-versions.ts'
import { createAutoClips } from './auto-clips.ts'
import type { GepSessionSummary } from './session-report.ts'
import type { CutDecision } from './trigger-engine.ts'

/**
 * The match is taken to begin this long after the service starts, so every wait adds it to the
 * match time: 3,000 + 25,000 ms reaches second 25 of the match.
 */
const LEAD_IN_MS = 3_000
const folder = mkdtempSync(`${tmpdir()}/kestova-auto-clips-`)

beforeEach(() => {
  vi.useFakeTimers()
  vi.stubEnv('KESTOVA_GEP_REPLAY', fileURLToPath(new URL('../../platform/matches/sample-game.ndjson', import.meta.url)))
})
afterEach(() => {
  vi.useRealTimers()
  vi.unstubAllEnvs()
  rmSync(folder, { recursive: true, force: true })
})

const usual = {
  autoClipEnabled: true,
  autoClipTriggers: {},
  autoClipKillCounts: {},
  autoClipsPerSession: 10,
  autoClipCooldownSec: 45,
}

function playMatch(changes: Partial<typeof usual> = {}) {
  const settings = { ...usual, ...changes }
  const startedAt = Date.now() + LEAD_IN_MS
  const cuts: (CutDecision & { atSec: number })[] = []
  const removed: string[] = []
  const sessions: GepSessionSummary[] = []
  const versions = watchPackageEvents(undefined)
  let service: GepService | undefined
  const autoClips = createAutoClips({
    settings: { get: (name: keyof typeof usual) => settings[name] as never },
    // A function, because the service is created further down and itself needs the handlers of
    // `autoClips`. It gives undefined until then.
    gameEvents: () => service,
    versions,
    statusAddress: 'http://127.0.0.1:9/',
    clipsFolder: () => folder,
    maxClipSec: () => 30,
    isPaused: () => false,
    // Plays the part of a successful recorder: it notes the match second of the request and books
    // the clip at once. The event serves as the basename, which lets a test recognise a removed
    // clip by its event.
    async capture(decision, book) {
      cuts.push({ ...decision, atSec: (Date.now() - startedAt) / 1000 })
      await book({ basename: decision.event, path: '', score: decision.score, capturedAtMs: Date.now() })
      return true
    },
    onFreePlay() {},
    playersWorkOn: () => '',
    removeClip: async ({ basename }) => void removed.push(basename),
    reportSession: (session) => sessions.push(session),
  })
  service = startGepService({
    ...autoClips,
    packages: undefined,
    versions,
    userData: folder,
    appVersion: '1.0.0',
    isPackaged: false,
    isStagingChannel: () => false,
  })
  return { autoClips, service, cuts, removed, sessions, startedAt }
}

test('three kills of a round become one clip by themselves', async () => {
  const { cuts, service, startedAt } = playMatch()
  await vi.advanceTimersByTimeAsync(LEAD_IN_MS + 25_000)
  expect(cuts).toHaveLength(1)
  const [cut] = cuts
  expect(cut).toMatchObject({
    reason: 'TRIPLE KILL',
    event: 'Multi-kill x3',
    triggers: ['multikill'],
    kills: { shown: 3, inRound: 3, spanSec: 6 },
    // The kills were at 5, 8 and 11 s; play counts as calm 6 s later, which is known 1.5 s after that. The clip begins
    // 8 s before the first kill and ends 6 s after the last.
    startMs: startedAt + 5_000,
    endMs: startedAt + 11_000,
    atSec: 18.52,
    endedAgoSec: 1.52,
    pastDurationSec: 20,
  })
  // These are the bounds of the 20 s clip, from 8 s before the first kill to 6 s after the last.
  // Moments are counted from its start, so the kills at 5, 8 and 11 s appear at 8, 11 and 14, and
  // the multikill shares the second of the third kill.
  const moments = await service?.collectClipMoments(startedAt - 3_000, startedAt + 17_000)
  expect(moments?.map(({ atSec, category }) => [atSec, category])).toEqual([
    [8, 'kill'],
    [11, 'kill'],
    [14, 'kill'],
    [14, 'multikill'],
  ])
  expect(moments?.[0]?.context).toMatchObject({ map: 'triad', round: '1' })
  expect(service?.currentMatch()?.id).toBe('sample-match-1')
  service?.stop()
})

test('a better moment takes the place of a worse one once the session is full', async () => {
  // With room for one clip, the ace can only be kept if the triple kill goes, so two cuts and one
  // removal are expected.
  const { cuts, removed, service } = playMatch({ autoClipsPerSession: 1 })
  await vi.advanceTimersByTimeAsync(LEAD_IN_MS + 100_000)
  // The won match comes too soon after the ace.
  expect(cuts.map(({ reason }) => reason)).toEqual(['TRIPLE KILL', 'ACE'])
  expect(removed).toEqual(['Multi-kill x3'])
  service?.stop()
})

test('nothing is cut while automatic clips are off', async () => {
  const { cuts, service, autoClips } = playMatch({ autoClipEnabled: false })
  await vi.advanceTimersByTimeAsync(LEAD_IN_MS + 100_000)
  expect(cuts).toEqual([])
  // Switching clips off stops the cuts, not the view: the triggers on offer are still listed, and
  // the kill count is 3 although the settings hold none.
  expect(autoClips.view().find(({ owGameId }) => owGameId === '21640')).toMatchObject({
    offered: ['multikill', 'ace', 'match_win'],
    killCount: 3,
  })
  expect(autoClips.view().find(({ owGameId }) => owGameId === '22730')?.paused).toEqual({ reasons: ['not-supported'] })
  service?.stop()
})
