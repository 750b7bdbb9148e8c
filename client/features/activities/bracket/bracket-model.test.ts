/*
 * Tests the bracket model on tournaments built by `cup`, in which slot one wins each decided
 * match. The number of players and the first open round are enough to describe a case. Match ids
 * are round and match index, both from 0, so `1-0` is the first match of the second round.
 */
import { expect, test } from 'vitest'
import type { Bracket, BracketMatch, BracketParticipant } from '../../../domain/activities/bracket.ts'
import {
  bracketColumns,
  isAbandoned,
  keepMatches,
  matchLabelKey,
  undoesLaterResults,
  viewerPath,
} from './bracket-model.ts'

const player = (seed: number): BracketParticipant => ({
  id: `p${seed}`,
  seedNumber: seed,
  user: { userId: `u${seed}`, displayName: `Player ${seed}` },
})

/**
 * Slot one is enough here, because `cup` never lets slot two win. An undecided match gives null,
 * which leaves the slot after it empty.
 */
const winnerOf = (match: BracketMatch | undefined) => (match?.winnerParticipantId ? match.slotOne : null)

/**
 * A tournament in which the better player has won in all rounds before `open`. Seeds 1 and 2 play each other in the
 * first match, and so on.
 */
function cup(players: number, open: number): Bracket {
  const rounds: BracketMatch[][] = []
  // Halves down to the final: 8 players give rounds of 4, 2 and 1 matches. The number of players
  // must be a power of two.
  for (let count = players / 2; count >= 1; count /= 2) {
    const before = rounds.at(-1)
    const roundIndex = rounds.length
    rounds.push(
      Array.from({ length: count }, (_match, matchIndex) => {
        // Match m takes the winners of matches 2m and 2m + 1 of the round before. In the first
        // round the same sum gives seeds, so match 1 has seeds 3 and 4.
        const [slotOne, slotTwo] = [0, 1].map((slot) =>
          before ? winnerOf(before[2 * matchIndex + slot]) : player(2 * matchIndex + slot + 1),
        )
        return {
          id: `${roundIndex}-${matchIndex}`,
          roundIndex,
          matchIndex,
          status: 'READY',
          slotOne: slotOne ?? null,
          slotTwo: slotTwo ?? null,
          winnerParticipantId: (roundIndex < open && slotOne?.id) || null,
          bye: false,
        }
      }),
    )
  }
  return {
    rounds: rounds.map((matches, roundIndex) => ({ roundIndex, matches })),
    roundCount: rounds.length,
    participantCount: players,
    viewerCanReportResults: false,
    champion: null,
  }
}

// The first half of each round is drawn on the left and the second on the right, in mirrored
// order. Two players have just the final, and so a single column without connecting lines.
test('both halves lead towards the final in the middle', () => {
  const drawn = bracketColumns(cup(8, 1)).map((column) =>
    column.kind === 'matches' ? column.matches.map(({ id }) => id).join(' ') : column.kind,
  )
  expect(drawn).toEqual(['0-0 0-1', 'braceLeft', '1-0', 'line', '2-0', 'line', '1-1', 'braceRight', '0-2 0-3'])
  expect(bracketColumns(cup(2, 0))).toHaveLength(1)
})

// Sixteen players make four rounds; the first is too far from the final to have a name of its own.
test('the names of rounds count back from the final', () => {
  const bracket = cup(16, 0)
  const names = bracket.rounds.map(({ matches }) => matches[0] && matchLabelKey(bracket, matches[0]))
  expect(names).toEqual(['match', 'quarterfinal', 'semifinal', 'final'])
})

// With one round played, u1 has won `0-0` and goes on to `1-0`, while u2 went out in `0-0`. The
// right to report results outweighs taking part, so the same u1 then counts as host.
test('each viewer is shown their own next match', () => {
  const bracket = cup(8, 1)
  expect(viewerPath(bracket, 'u1')).toMatchObject({ role: 'player', nextMatch: { id: '1-0' }, knockedOutIn: undefined })
  expect(viewerPath(bracket, 'u2')).toMatchObject({ role: 'player', nextMatch: undefined, knockedOutIn: { id: '0-0' } })
  expect(viewerPath(bracket, 'stranger')).toEqual({ role: 'spectator' })
  expect(viewerPath({ ...bracket, viewerCanReportResults: true }, 'u1').role).toBe('host')
})

/** The same tournament after the best player has left. */
const abandoned = ({ rounds, ...bracket }: Bracket): Bracket => ({
  ...bracket,
  rounds: rounds.map(({ roundIndex, matches }) => ({
    roundIndex,
    matches: matches.map((match) => ({ ...match, slotOne: { ...player(1), hasLeft: true } })),
  })),
})

// Two players have a single match. With `open` at 0 it has no winner and counts as abandoned; with
// 1 it has one, and the missing player no longer matters.
test('a player who has left is a spectator, and their match says so until it is decided', () => {
  const [open, decided] = [abandoned(cup(2, 0)), abandoned(cup(2, 1))]
  expect([viewerPath(open, 'u1').role, viewerPath(open, 'u2').role]).toEqual(['spectator', 'player'])
  expect([open, decided].map(({ rounds }) => rounds[0]?.matches.map(isAbandoned))).toEqual([[true], [false]])
})

// The match corrected is `0-0`. With one round played its winner has only moved on; with two,
// `1-0` has a result that rests on that winner.
test('a correction must only be confirmed if it would delete later results', () => {
  for (const [open, undoes] of [
    [0, false],
    [1, false],
    [2, true],
  ] as const) {
    const bracket = cup(8, open)
    const match = bracket.rounds[0]?.matches[0]
    expect(match && undoesLaterResults(bracket, match)).toBe(undoes)
  }
})

// Playing the first round gives its matches winners and fills the slots of the second. The final
// still has two empty slots, so its old object is kept.
test('after an update, only changed matches are new objects', () => {
  const known = cup(8, 0)
  const next = keepMatches(known, cup(8, 1))
  const isKept = (round: number) =>
    next.rounds[round]?.matches.map((match, at) => match === known.rounds[round]?.matches[at])
  expect([isKept(0), isKept(1), isKept(2)]).toEqual([[false, false, false, false], [false, false], [true]])
})
