/*
 * Checks how a set of moments is named and how kills from earlier in a round are added to it. The
 * naming cases pass through withStreaks, leadOf, kindsOf and headlineOf in that order; the round
 * cases build a ledger by hand.
 */
import { expect, test } from 'vitest'
import { withStreaks } from '../../../shared/game-events/kill-streaks.ts'
import type { MomentCategory } from '../../../shared/moments.ts'
import { headlineOf, kindsOf, leadOf, withEarlierKills, type CutMoment, type RoundLedger } from './cut-rules.ts'

const kill = (atMs: number, more: Partial<CutMoment> = {}): CutMoment => ({
  category: 'kill',
  atMs,
  round: 7,
  countsByRound: true,
  aceEligible: true,
  ...more,
})
/**
 * The index serves as the time, so three kills lie at 0, 1 and 2 ms, oldest first.
 */
const kills = (count: number, more?: Partial<CutMoment>) => Array.from({ length: count }, (_, at) => kill(at, more))
const clutch = { context: { clutchSize: 3 } }

test.each([
  [kills(3), 'TRIPLE KILL', 'Multi-kill x3'],
  [kills(6).map(({ aceEligible: _, ...each }) => each), 'MULTI KILL', 'Multi-kill x6'],
  [kills(5, clutch), '1v3 CLUTCH — ACE', 'Ace (1v3 clutch)'],
  [kills(2), 'KILL', 'Kill x2'],
  [
    [{ category: 'round_win' as const, atMs: 0, context: { matchPoint: true } }],
    'ROUND WIN — MATCH POINT',
    'Round win',
  ],
])('moments %#', (given, reason, event) => {
  const moments = withStreaks('22730', given, 3)
  const lead = leadOf(moments)
  expect(lead && headlineOf(moments, kindsOf(moments), lead)).toMatchObject({ reason, event })
})

// Kills are told apart by object identity, so the cuts must hold the very objects that are in the
// round.
test('kills from earlier in the round complete a clip, but are shown once', () => {
  const round = kills(5)
  const [first, second, , fourth, fifth] = round as [CutMoment, CutMoment, CutMoment, CutMoment, CutMoment]
  const ledger = (cuts: RoundLedger['cuts']): RoundLedger => ({ round: 7, kills: round, total: 5, cuts, over: false })
  const complete = (cuts: RoundLedger['cuts'], armed: MomentCategory[], isWithinReach = (_: CutMoment) => true) =>
    withEarlierKills([fifth], ledger(cuts), { armed: new Set(armed), isWithinReach })
  expect(complete([], ['ace'])).toHaveLength(5)
  // The first two kills were shown already, so the third and fourth join the fifth: 3 in all.
  expect(complete([{ kills: [first, second], ace: false }], ['multikill'])).toHaveLength(3)
  expect(complete([{ kills: [first], ace: true }], ['ace'])).toHaveLength(1)
  // Only the kills at 3 and 4 ms are within reach.
  expect(complete([], ['multikill'], ({ atMs }) => atMs > 2)).toEqual([fourth, fifth])
})
