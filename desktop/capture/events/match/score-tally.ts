/*
 * Keeps a running goal count for both sides and derives an outcome from it, with the game's own
 * scoreboard as a cross-check. Events raise the count, info updates fill the scoreboard and the
 * presence, and the outcome is worked out afresh whenever it is asked for. Until a start event has
 * come the outcome stays unknown, as earlier goals may have been missed.
 */
import { isAmong } from '../../../../shared/game-events/catalogue.ts'
import { normalisePath } from '../../../../shared/game-events/keys.ts'
import type { ScoreOutcome } from '../../../../shared/game-events/title-records.ts'
import { readNumber } from '../payload.ts'
import { scoresOf } from '../roster.ts'
import type { Outcome } from '../vocabulary.ts'

/** Counts the goals of a match, for games that tell the score but not the winner. */
export interface ScoreTally {
  event(feature: string, key: string): void
  info(category: string, key: string, value: unknown): void
  outcome(): Outcome
  score(): { teamScore: number; opponentScore: number }
  /** For the log. */
  describe(): string
  clear(keepStarted: boolean): void
}

export function createScoreTally({ start, self, opponent, scoreboard, presence }: ScoreOutcome): ScoreTally {
  const boardPaths = scoreboard.map(normalisePath)
  let started = false
  let [own, theirs] = [0, 0]
  let board = new Map<string, unknown>()
  let present: string | undefined

  function reported(): readonly [number, number] | undefined {
    const values = boardPaths.map((path) => board.get(path))
    // One path holds both scores in a single value; several paths hold one score each. Unreadable
    // values drop out, so a half-told board fails the length check and counts as no board.
    const scores =
      values.length === 1 ? scoresOf(values[0]) : values.flatMap((value) => readNumber(value, 'count') ?? [])
    const [first, second] = scores
    return scores.length === 2 && first !== undefined && second !== undefined ? [first, second] : undefined
  }

  return {
    event(feature, key) {
      if (isAmong(start, feature, key)) started = true
      if (isAmong(self, feature, key)) own += 1
      if (isAmong(opponent, feature, key)) theirs += 1
    },
    info(category, key, value) {
      const path = normalisePath(`${category}/${key}`)
      if (boardPaths.includes(path)) board.set(path, value)
      // Lowered here, so the outOfMatch values must be in lower case to be found.
      if (presence && normalisePath(presence.key) === path) present = String(value).trim().toLowerCase()
    },
    outcome() {
      const pair = reported()
      // Which of the two scores is the player's is not told.
      const agrees = !pair || (pair[0] === own && pair[1] === theirs) || (pair[0] === theirs && pair[1] === own)
      const hasLeft = present !== undefined && presence?.outOfMatch.includes(present)
      // A tally of 3-1 with a board of 1 and 3 is a win; with a board of 2 and 1 a goal was
      // miscounted and the outcome is unknown. A tie is unknown too.
      if (!started || hasLeft || !agrees || own === theirs) return 'unknown'
      return own > theirs ? 'win' : 'loss'
    },
    score: () => ({ teamScore: own, opponentScore: theirs }),
    describe: () => `tally ${own}-${theirs}, scoreboard ${reported()?.join('-') ?? 'none'}, started ${started}`,
    clear(keepStarted) {
      // A reset that comes by info can trail the start event of the same match, and clearing then
      // would lose goals already counted.
      if (keepStarted && started) return
      started = false
      ;[own, theirs] = [0, 0]
      board = new Map()
      present = undefined
    },
  }
}
