/*
 * Checks how a clip's moments become its banner and title, and which earlier kills of a round join
 * a new clip. Both tests build their moments with the same helpers, one millisecond apart.
 */
import { expect, test } from 'vitest'
import type { MomentCategory } from './moments.ts'
import {
  bannerLabel,
  cutCategories,
  eventText,
  headlineOf,
  withEarlierKills,
  type PlayMoment,
  type RoundLedger,
} from './round-cuts.ts'

/**
 * The round must equal the ledger's below, or `withEarlierKills` returns the moments unchanged.
 */
const kill = (atMs: number, more: Partial<PlayMoment> = {}): PlayMoment => ({
  category: 'kill',
  atMs,
  round: 7,
  countsByRound: true,
  aceEligible: true,
  ...more,
})
const kills = (count: number, more?: Partial<PlayMoment>) => Array.from({ length: count }, (_, at) => kill(at, more))
const clutch = { context: { clutchSize: 3 } }

// Six kills have no banner of their own and fall back to the general one; two stay below the
// default threshold of 3, so only the title counts them.
test.each([
  [kills(3), 'TRIPLE KILL', 'Multi-kill x3'],
  [kills(6, { aceEligible: false }), 'MULTI KILL', 'Multi-kill x6'],
  [kills(5, clutch), '1v3 CLUTCH — ACE', 'Ace (1v3 clutch)'],
  [kills(2), 'KILL', 'Kill x2'],
  [
    [{ category: 'round_win' as const, atMs: 0, context: { matchPoint: true } }],
    'ROUND WIN — MATCH POINT',
    'Round win',
  ],
])('moments %#', (moments, banner, event) => {
  const headline = headlineOf(moments, cutCategories(moments))
  expect([bannerLabel(headline), eventText(headline)]).toEqual([banner, event])
})

test('kills from earlier in the round complete a clip, but are shown once', () => {
  // Kills are matched by identity, so ledger, cuts and clip must share these very objects.
  const [first, second, third, fourth, fifth] = kills(5) as [PlayMoment, PlayMoment, PlayMoment, PlayMoment, PlayMoment]
  const ledger = (cuts: RoundLedger['cuts']): RoundLedger => ({
    round: 7,
    kills: [first, second, third, fourth, fifth],
    total: 5,
    cuts,
    over: false,
  })
  const complete = (cuts: RoundLedger['cuts'], armed: MomentCategory[]) =>
    withEarlierKills([fifth], ledger(cuts), () => true, new Set(armed)).length
  expect(complete([], ['ace'])).toBe(5)
  // The first two were already shown, which leaves the third and fourth to join the fifth.
  expect(complete([{ kills: [first, second], ace: false }], ['multikill'])).toBe(3)
  // An ace was already cut and multi-kills are not armed, so nothing is added.
  expect(complete([{ kills: [first], ace: true }], ['ace'])).toBe(1)
  expect(withEarlierKills([fifth], ledger([]), ({ atMs }) => atMs > 2, new Set(['multikill']))).toEqual([fourth, fifth])
})
