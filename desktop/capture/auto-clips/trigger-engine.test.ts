/*
 * Plays moments into the capture engine on a fake clock and checks which clips it cuts, when, how
 * far back they reach and what they are called. Each test gets its own engine from start, which
 * collects the decisions in cuts and both refusals and round reports in heard. Nothing waits for
 * real time: a test sends moments, moves the clock with seconds and reads the two lists.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { type MomentCategory, type MomentContext, momentScore } from '../../../shared/moments.ts'
import { createAutoCaptureEngine, type CutDecision } from './trigger-engine.ts'

const GAME = '22730'
const seconds = (count: number) => vi.advanceTimersByTime(count * 1000)

beforeEach(() => vi.useFakeTimers({ now: 1_000_000_000 }))
afterEach(() => vi.useRealTimers())

/**
 * A lone kill is cut once the gap of 6 s has passed and shows 8 s before it, so its clip reaches
 * back 14 s.
 */
const SHOOTER = { preSec: 8, postSec: 4, clusterGapSec: 6 }
const ARENA = { preSec: 12, postSec: 6, clusterGapSec: 15 }

/**
 * By default there is no pause between clips, events are known without delay and admit lets
 * everything in, so a test sets only what it is about.
 */
function start({
  armed = ['multikill', 'ace'] as MomentCategory[],
  maxClipSec = 60,
  cooldownSec = 0,
  handles = SHOOTER,
  knownAfterMs = 0,
} = {}) {
  const started = Date.now()
  // beforeFirstSec is how much of the clip lies before its first moment.
  const cuts: (CutDecision & { beforeFirstSec: number })[] = []
  const heard: unknown[] = []
  const engine = createAutoCaptureEngine<undefined>({
    isEnabled: () => true,
    armedTriggers: () => new Set(armed),
    handles: () => handles,
    knownAfterMs: () => knownAfterMs,
    maxClipSec: () => maxClipSec,
    cooldownSec: () => cooldownSec,
    admit: () => ({ admitted: true, ticket: undefined }),
    capture(decision) {
      const { pastDurationSec, startMs } = decision
      // startMs is the time of the first moment: a clip reaching back 30 s, cut 30 s after its
      // first kill, leaves 0 s before it.
      cuts.push({ ...decision, beforeFirstSec: pastDurationSec - (Date.now() - startMs) / 1000 })
    },
    onRefused: (_, reason) => heard.push(reason),
    onRound: (_, report) => heard.push(report),
  })
  return {
    engine,
    cuts,
    heard,
    // Marked as counting by round and fit for an ace; tests that need kills without these marks
    // call engine.moment themselves.
    kill: (round = 1, context: MomentContext = {}) =>
      engine.moment(GAME, {
        category: 'kill',
        atMs: Date.now(),
        round,
        countsByRound: true,
        aceEligible: true,
        context,
      }),
    // Seconds since start was called, so that tests can name times from zero.
    at: (atMs = Date.now()) => (atMs - started) / 1000,
    reasons: () => cuts.map(({ reason }) => reason),
  }
}

test('kills far apart in one round are shown together, from the first one on', () => {
  const { kill, cuts, at, heard } = start({ maxClipSec: 30 })
  kill()
  seconds(12)
  kill()
  seconds(12)
  kill()
  seconds(6)
  // 30 s of buffer just reach back to the first kill, so waiting for a fourth would lose it.
  expect(cuts).toMatchObject([{ reason: 'TRIPLE KILL', event: 'Multi-kill x3', pastDurationSec: 30 }])
  expect(at(cuts[0]?.startMs)).toBe(0)
  // The first two kills were each turned down alone before the third made a triple with them.
  expect(heard).toEqual(['no-armed-trigger', 'no-armed-trigger'])
})

test.each([
  [[0, 8, 16], ['Multi-kill x3 from 0']],
  [[0, 5, 10, 15, 20], ['Multi-kill x5 from 0']],
  [[0, 5, 24], ['Multi-kill x3 from 0']], // play had calmed before the last one
  [[0, 5, 40, 45, 50], ['Multi-kill x3 from 40']],
  [[0, 40, 45], []],
])('without rounds, kills at %j s make the clips %j', (killsAtSec, clips) => {
  const { engine, cuts, at } = start({ maxClipSec: 30, handles: ARENA })
  for (const atSec of killsAtSec) {
    // The times in the table count from the start, so the clock moves on only by the difference.
    seconds(atSec - at())
    engine.moment('7314', { category: 'kill', atMs: Date.now(), round: 1 })
  }
  // Long enough for everything still waiting to be decided.
  seconds(60)
  expect(cuts.map(({ event, startMs }) => `${event} from ${at(startMs)}`)).toEqual(clips)
  for (const { beforeFirstSec, score } of cuts) {
    // Unlike in the test by rounds above, at least 2 s must be seen before the first kill.
    expect(beforeFirstSec).toBeGreaterThanOrEqual(2)
    expect(score).toBeGreaterThan(momentScore({ category: 'revive' }))
  }
})

test.each([
  [[0, 5.2, 10.4, 15.6], [21.6]],
  [
    [0, 6.5],
    [6, 12.5],
  ], // when the first clip is cut, the second kill isn't known yet
])('kills at %j s that are told late make clips that end at %j s, some time after a kill', (killsAtSec, endsAtSec) => {
  const late = 1_500
  const { engine, cuts, at } = start({ armed: ['kill'], knownAfterMs: late })
  const ends: number[] = []
  for (const atSec of killsAtSec) {
    seconds(atSec + late / 1000 - at())
    // The kill at 5.2 s is told at 6.7 s, but carries the time at which it happened.
    engine.moment(GAME, { category: 'kill', atMs: Date.now() - late, round: 1 })
  }
  seconds(20)
  // A clip begins preSec before its first moment. For kills at 0 and 6.5 s that gives 0 - 8 + 14 =
  // 6 and 6.5 - 8 + 14 = 12.5.
  for (const { startMs, pastDurationSec } of cuts) ends.push(at(startMs) - SHOOTER.preSec + pastDurationSec)
  // Rounded to one decimal, since sums of such fractions aren't exact.
  expect(ends.map((end) => end.toFixed(1))).toEqual(endsAtSec.map((end) => end.toFixed(1)))
})

test('a multi-kill waits for one more kill, until the round is over', () => {
  const { engine, kill, cuts, reasons, at } = start()
  for (let count = 0; count < 3; count += 1) kill()
  // Longer than the gap of 6 s after which a single kill would have been decided.
  seconds(10)
  expect(cuts).toEqual([])
  kill()
  seconds(7)
  engine.roundOver(GAME, 1)
  // The round ended at 17 s. The clip comes 4 s later, which is postSec, so nothing is cut yet at
  // 20.9 s but it is at 21.1 s.
  seconds(3.9)
  expect(cuts).toEqual([])
  seconds(0.2)
  expect(reasons()).toEqual(['QUAD KILL'])
  expect(at()).toBeCloseTo(21.1)
})

test('a held multi-kill is cut after 20 s, and at once when the next round has its first kill', () => {
  const { kill, reasons } = start()
  for (let count = 0; count < 3; count += 1) kill(1)
  seconds(19)
  expect(reasons()).toEqual([])
  seconds(1)
  expect(reasons()).toEqual(['TRIPLE KILL'])
  for (let count = 0; count < 4; count += 1) kill(2)
  seconds(10)
  // The clock doesn't move after this kill, so the quad must be cut within the call itself.
  kill(3)
  expect(reasons()).toEqual(['TRIPLE KILL', 'QUAD KILL'])
})

test('a fifth kill completes the ace in spite of the pause between clips, and only once', () => {
  const { kill, reasons, heard } = start({ cooldownSec: 45 })
  for (let count = 0; count < 4; count += 1) kill()
  seconds(20)
  // The quad was cut less than 45 s ago, so an ordinary clip would be refused here.
  kill()
  seconds(6)
  expect(reasons()).toEqual(['QUAD KILL', 'ACE'])
  kill()
  seconds(30)
  expect(reasons()).toHaveLength(2)
  // The sixth kill is refused for lack of a trigger: the round's ace has been shown and doesn't
  // count again.
  expect(heard).toEqual(['no-armed-trigger'])
})

test('an ace is a clip also for players who want multi-kills alone', () => {
  const { kill, reasons } = start({ armed: ['multikill'] })
  for (let count = 0; count < 5; count += 1) kill()
  // Six seconds are enough: a full ace isn't held back for one more kill, as three or four kills
  // are.
  seconds(6)
  expect(reasons()).toEqual(['ACE'])
})

test('a clip that could not be cut frees the way for the next', () => {
  const { engine, kill, cuts, heard } = start({ armed: ['kill'], cooldownSec: 45 })
  kill()
  seconds(6)
  kill()
  seconds(6)
  // The second kill came right after the first cut, well within the 45 s.
  expect(heard).toEqual(['cooldown'])
  const [cut] = cuts
  // Giving the cut back lifts the pause, so the third kill makes a clip at 18 s.
  if (cut) engine.captureAbandoned(cut)
  kill()
  seconds(6)
  expect(cuts).toHaveLength(2)
})

test('what waits for play to calm is cut before the replay buffer goes', () => {
  const { engine, kill, reasons } = start()
  for (let count = 0; count < 3; count += 1) kill()
  engine.decidePending()
  seconds(60)
  // Just one clip after another minute: what was cut early isn't cut again when its time would
  // have come.
  expect(reasons()).toEqual(['TRIPLE KILL'])
})

test('a finished round says what became of its kills', () => {
  const { engine, kill, heard } = start({ armed: ['multikill'], maxClipSec: 10 })
  for (let count = 0; count < 4; count += 1) {
    kill(1)
    // Kills 11 s apart never fit together into a buffer of 10 s, so the four make no multi-kill
    // and the reason is "spread".
    seconds(11)
  }
  // The first kill of round 2 closes round 1 and brings its report.
  kill(2)
  kill(2)
  expect(heard.filter((each) => typeof each === 'object')).toEqual([{ kills: 4, shown: 0, missed: 'spread' }])
  engine.gameExit(GAME)
  // Leaving the game repeats no report for round 1, and round 2 with its two kills adds none.
  expect(heard.filter((each) => typeof each === 'object')).toHaveLength(1)
})

test.each([
  [
    [{ category: 'kill', context: { clutchSize: 3, matchPoint: true } }],
    '1v3 CLUTCH — KILL — MATCH POINT',
    'Kill (1v3 clutch)',
  ],
  [[{ category: 'round_win', context: { matchPoint: true } }], 'ROUND WIN — MATCH POINT', 'Round win'],
  [[{ category: 'kill' }, { category: 'kill' }], 'KILL', 'Kill x2'],
  [[{ category: 'kill' }, { category: 'match_win' }], 'MATCH WIN', 'Match win'],
] as const)('%j is called %s', (moments, reason, event) => {
  const { engine, cuts } = start({ armed: ['kill', 'round_win', 'match_win'] })
  // A clock that runs ahead must not push the clip into the future.
  for (const moment of moments) engine.moment(GAME, { ...moment, atMs: Date.now() + 5_000 })
  seconds(6)
  // 14 s are the 8 s of preSec and the 6 s waited, so the moment counts as happening when it
  // arrived, not 5 s later.
  expect(cuts).toMatchObject([{ reason, event, pastDurationSec: 14 }])
})
