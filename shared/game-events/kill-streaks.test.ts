/*
 * Feeds hand-made kills to killStreaks and compares each streak found by its category and the
 * second of the kill that completed it.
 */
import { expect, test } from 'vitest'
import { type KillOfGame, killStreaks } from './kill-streaks.ts'

const kill = (atSec: number, facts: Partial<KillOfGame> = {}): KillOfGame => ({
  atMs: atSec * 1000,
  owGameId: 'any',
  ...facts,
})
const inRound = (round: number, ...atSecs: number[]) =>
  atSecs.map((atSec) => kill(atSec, { round, countsByRound: true, aceEligible: true }))

// The made-up game id gets the default gap of 10 seconds. With six kills in a round, the ace sits
// on the fifth and the multi-kill on the last. In the final case round 1 follows round 7, which
// starts a new match, so its two kills do not join the first three.
test.each<[what: string, kills: KillOfGame[], leastKills: number, found: string[]]>([
  ['three kills close to each other', [kill(10), kill(14), kill(18)], 3, ['multikill at 18']],
  ['two, where the player wants three', [kill(10), kill(14)], 3, []],
  ['two, where the player wants two', [kill(10), kill(14)], 2, ['multikill at 14']],
  ['a pause that ends the row', [kill(10), kill(14), kill(26)], 3, []],
  ['kills in two games', [kill(10), kill(12, { owGameId: 'other' }), kill(14)], 3, []],
  ['kills of one round, however far apart', inRound(2, 10, 60, 110), 3, ['multikill at 110']],
  ['kills of two rounds', [...inRound(2, 10, 11), ...inRound(3, 12, 13)], 3, []],
  ['six kills in a round', inRound(3, 1, 2, 3, 4, 5, 6), 3, ['ace at 5', 'multikill at 6']],
  [
    'the first rounds of two matches',
    [...inRound(1, 1, 2, 3), ...inRound(7, 20), ...inRound(1, 30, 31)],
    3,
    ['multikill at 3'],
  ],
])('%s', (_what, kills, leastKills, found) => {
  const streaks = killStreaks(kills, () => leastKills)
  expect(streaks.map(({ category, kill: { atMs } }) => `${category} at ${atMs / 1000}`)).toEqual(found)
})
