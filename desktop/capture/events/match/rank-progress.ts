/*
 * Follows the player's rank through info updates and tells whether it rose with the last match.
 * Updates supply the player's name, the ranks of all and whether the match is ranked, from which
 * the current standing is worked out. matchCleared turns that standing into the baseline for the
 * next match, so result has to be asked before it.
 */
import { normalisePath } from '../../../../shared/game-events/keys.ts'
import type { OutcomeTitle } from '../../../../shared/game-events/title-records.ts'
import { shortName } from '../match-fields.ts'
import { fieldOf, fieldText, readNumber } from '../payload.ts'
import { playerRows } from '../roster.ts'
import { yesNo } from '../vocabulary.ts'

const NAME = ['name', 'playername', 'nickname', 'username']
const RANK = ['rank', 'ranktitle', 'ranking', 'tier']
const RATING_BEFORE = ['prevmmr', 'previousmmr', 'oldmmr', 'mmrbefore']
const RATING = ['newmmr', 'currentmmr', 'mmr', 'mmrafter']

interface Standing {
  rank: string
  ratingBefore: number | undefined
  rating: number | undefined
}

/** Notices that a won match lifted the player to another rank. */
export interface RankProgress {
  info(category: string, key: string, value: unknown): void
  result(): { rank?: string } | { rankBefore: string; rankAfter: string }
  matchCleared(): void
}

export function createRankProgress(keys: NonNullable<OutcomeTitle['rankProgress']>): RankProgress {
  let name: string | undefined
  let ranks: unknown
  let ranked: boolean | undefined
  let current: Standing | undefined
  let before: Standing | undefined

  /** The player's name may be told after the ranks of all. */
  function standing(): Standing | undefined {
    // Without a name no row matches. Two rows with the same name give no standing, because nothing
    // says which is the player's.
    const rows = playerRows(ranks).filter((row) => name !== undefined && fieldText(row, NAME) === name)
    const [row] = rows
    const rank = row && rows.length === 1 ? fieldText(row, RANK) : undefined
    if (!row || rank === undefined) return undefined
    return {
      rank,
      ratingBefore: readNumber(fieldOf(row, RATING_BEFORE), 'any'),
      rating: readNumber(fieldOf(row, RATING), 'any'),
    }
  }

  return {
    info(category, key, value) {
      const path = normalisePath(`${category}/${key}`)
      if (path === normalisePath(keys.ranked)) ranked = yesNo(value)
      if (path === normalisePath(keys.self)) name = shortName(value) ?? name
      else if (path === normalisePath(keys.ranks)) ranks = value
      else return
      // An update that yields no standing leaves the last good one in place.
      current = standing() ?? current
    },
    result() {
      if (!current || ranked === false) return {}
      const { rank, ratingBefore, rating } = current
      // The new rating must start from the baseline. With 1200 before, a row telling 1200 to 1225
      // is a rise; one telling 1180 to 1225 doesn't join up, and only the present rank is told.
      const rose =
        before?.rating !== undefined && ratingBefore === before.rating && rating !== undefined && rating > ratingBefore
      return before && rose && before.rank !== rank ? { rankBefore: before.rank, rankAfter: rank } : { rank }
    },
    matchCleared: () => void (before = current ?? before),
  }
}
