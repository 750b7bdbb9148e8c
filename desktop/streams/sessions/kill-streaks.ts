/*
 * Finds the kills that complete a multikill or an ace. Kills are split by game, marked with their
 * match and round, and then walked once in order; each one counts towards the ace of its round and
 * either joins the running streak or ends it. They must come in order of time, since each is
 * judged against the one before. Results are grouped by game, with no common order of time across
 * games.
 */
import { clipHandlesFor } from '../../../shared/game-events/catalogue.ts'
import { ACE_KILLS } from '../../../shared/game-events/triggers.ts'

export interface Kill {
  atMs: number
  owGameId: string
  round?: number | undefined
  aceEligible?: true | undefined
  countsByRound?: true | undefined
}

export interface KillStreak<K extends Kill> {
  category: 'multikill' | 'ace'
  /** The kill that completed it. */
  kill: K
}

interface CountedKill<K extends Kill = Kill> {
  kill: K
  /** Its match and round; missing where rounds do not count. */
  roundKey: string | undefined
}

/** A lower round than before belongs to the next match. */
function withRounds<K extends Kill>(kills: readonly K[]): CountedKill<K>[] {
  // Rounds 1, 2, 1 give the keys 0:1, 0:2 and 1:1, so the two first rounds stay apart.
  let match = 0
  let lastRound = 0
  return kills.map((kill) => {
    if (!kill.aceEligible && !kill.countsByRound) return { kill, roundKey: undefined }
    const { round = 0 } = kill
    if (round < lastRound) match += 1
    lastRound = round
    return { kill, roundKey: `${match}:${round}` }
  })
}

function follows({ kill, roundKey }: CountedKill, last: CountedKill, gapMs: number) {
  // Within a round any time may pass. Otherwise the gap is measured from the previous kill, so a
  // streak may last longer than `gapMs`.
  if (kill.countsByRound) return roundKey === last.roundKey
  return last.roundKey === undefined && kill.round === last.kill.round && kill.atMs - last.kill.atMs <= gapMs
}

function streaksOfGame<K extends Kill>(kills: readonly K[], leastKills: number, gapMs: number) {
  const found: KillStreak<K>[] = []
  const aceKills = new Map<string | undefined, number>()
  let streak: CountedKill<K>[] = []

  function endStreak() {
    const last = streak.at(-1)
    if (last && streak.length >= leastKills) found.push({ category: 'multikill', kill: last.kill })
    streak = []
  }

  for (const entry of withRounds(kills)) {
    const { kill, roundKey } = entry
    if (kill.aceEligible) {
      const count = (aceKills.get(roundKey) ?? 0) + 1
      aceKills.set(roundKey, count)
      // Equal rather than at least, so that further kills in the round don't tell of the ace
      // again.
      if (count === ACE_KILLS) found.push({ category: 'ace', kill })
    }
    const last = streak.at(-1)
    if (last && !follows(entry, last, gapMs)) endStreak()
    streak.push(entry)
  }
  // No later kill ends the last streak, so it is closed here.
  endStreak()
  return found
}

/** What only several kills make together, from all kills in the order in which they happened. */
export function killStreaks<K extends Kill>(
  kills: readonly K[],
  leastKills: (owGameId: string) => number,
): KillStreak<K>[] {
  const games = [...new Set(kills.map(({ owGameId }) => owGameId))]
  return games.flatMap((game) =>
    streaksOfGame(
      kills.filter(({ owGameId }) => owGameId === game),
      leastKills(game),
      clipHandlesFor(game).clusterGapSec * 1000,
    ),
  )
}
