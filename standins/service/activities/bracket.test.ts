/*
 * Tests the bracket calculations on plain objects, without a store or requests. Seeds serve as
 * player ids, so the expected pairs read directly as who meets whom. The cases cover the draw and
 * its byes, corrections of earlier results, refused winners, and match names that no longer fit
 * the bracket.
 */
import { expect, test } from 'vitest'
import { decideMatch, idOfNamed, nameOfMatch, roundsOf } from './bracket.ts'
import type { Bracket } from './records.ts'

/** A bracket with this number of players, who are named by their seeds, from 1. */
const bracketOf = (count: number): Bracket => ({
  entrants: Array.from({ length: count }, (_, index) => ({ id: String(index + 1), userId: `player-${index + 1}` })),
  winners: {},
  liveMatches: [],
})
/**
 * A dash marks an empty slot, which is a bye in the first round and an undecided player later on.
 */
const pairsOf = (bracket: Bracket, round: number) =>
  roundsOf(bracket)[round]?.map(({ slots }) => slots.map((entrant) => entrant?.id ?? '-').join(' '))
/**
 * Results are applied in the given order, so a match must come after those that fill its slots, or
 * `decideMatch` throws.
 */
const play = (bracket: Bracket, ...results: readonly [match: string, winner: string][]) =>
  results.reduce((played, [match, winner]) => decideMatch(played, match, winner), bracket)

// The draw is filled up to the next power of two with byes: 150 players need 256 places, which
// leaves 106 byes. A single player gets no rounds at all.
test.each([
  [1, [], 0],
  [2, [1], 0],
  [5, [4, 2, 1], 3],
  [8, [4, 2, 1], 0],
  [150, [128, 64, 32, 16, 8, 4, 2, 1], 106],
])('%i players play rounds of %j matches, with %i byes', (count, sizes, byes) => {
  const rounds = roundsOf(bracketOf(count))
  expect(rounds.map((round) => round.length)).toEqual(sizes)
  const first = rounds[0] ?? []
  expect(first.filter(({ bye }) => bye)).toHaveLength(byes)
  const drawn = first.flatMap(({ slots }) => slots.flatMap((entrant) => entrant?.id ?? []))
  // Together with the number of byes, this shows that everybody is drawn exactly once.
  expect(new Set(drawn).size).toBe(count > 1 ? count : 0)
})

test('the best players have the byes, and can only meet in the last rounds', () => {
  const five = bracketOf(5)
  // In the second round, player 1 still waits for the winner of 4 against 5, while 2 and 3 already
  // meet through their byes.
  expect([pairsOf(five, 0), pairsOf(five, 1)]).toEqual([
    ['1 -', '4 5', '2 -', '3 -'],
    ['1 -', '2 3'],
  ])
  expect(pairsOf(bracketOf(8), 0)).toEqual(['1 8', '4 5', '2 7', '3 6'])
})

test('correcting a quarter-final moves the other player on, and only deletes results that depended on it', () => {
  const over = play(
    bracketOf(8),
    ['0-0', '1'],
    ['0-1', '5'],
    ['0-2', '2'],
    ['0-3', '6'],
    ['1-0', '1'],
    ['1-1', '6'],
    ['2-0', '1'],
  )
  const corrected = decideMatch(over, '0-0', '8')
  // Only 1-0 and 2-0 depend on 0-0, so the win of player 6 in 1-1 survives and keeps 6 in the
  // final.
  expect([pairsOf(corrected, 1), pairsOf(corrected, 2)]).toEqual([['8 5', '2 6'], ['- 6']])
  expect(roundsOf(corrected).map((round) => round.map(({ status }) => status[0]).join(''))).toEqual(['DDDD', 'RD', 'W'])
})

test.each([
  ['2-0', '1', 'still needs a player'],
  ['0-0', '4', 'not in the match'],
  ['0-9', '1', 'no such match'],
])("in match %s, player %s can't win", (match, winner, reason) => {
  expect(() => decideMatch(bracketOf(8), match, winner)).toThrow(reason)
})

test('a result is refused if the match has changed since the host saw it', () => {
  const seen = bracketOf(8)
  const name = nameOfMatch(roundsOf(seen)[0]![0]!)
  expect(idOfNamed(seen, name)).toBe('0-0')
  const decided = decideMatch(seen, '0-0', '1')
  expect(idOfNamed(decided, name, '1'), 'the same result, told again').toBe('0-0')
  expect(() => idOfNamed(decided, name, '8')).toThrow('changed meanwhile')
  // With seven players, seed 8 is missing and player 1 has a bye, so the name made from the old
  // pair no longer fits.
  expect(() => idOfNamed(bracketOf(7), name, '8'), 'somebody has left').toThrow('changed meanwhile')
})
