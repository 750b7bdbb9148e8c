import { clutchSizeOf, type MomentCategory, type MomentContext } from '../moments.ts'
import { clipHandlesFor } from './catalogue.ts'
import { ACE_KILLS } from './triggers.ts'

export interface Kill {
  atMs: number
  round?: number | undefined
  aceEligible?: true | undefined
  countsByRound?: true | undefined
}

/** A moment of play with its time in epoch milliseconds. */
export interface PlayMoment extends Kill {
  category: MomentCategory
  context?: MomentContext
}

interface Streak<K extends Kill> {
  kills: readonly [K, ...K[]]
  /** The kill that made it an ace. */
  ace: K | undefined
}

/** Within a clip, kills up to this far apart count as one fight. In a whole stream, shorter pauses end a row of kills. */
const FIGHT_MS = 30_000
/** A game may tell of a multi-kill a little before or after its last kill. */
const TOLD_WITHIN_MS = 1_500
const TOLD_STREAKS: ReadonlySet<string> = new Set<MomentCategory>(['multikill', 'ace'])

/** A lower round than before belongs to the next match. */
function withRounds<K extends Kill>(kills: readonly K[]) {
  let match = 0
  let lastRound = 0
  return kills.map((kill) => {
    // Missing where rounds do not count.
    if (!kill.aceEligible && !kill.countsByRound) return { kill, roundKey: undefined }
    const { round = 0 } = kill
    if (round < lastRound) match += 1
    lastRound = round
    return { kill, roundKey: `${match}:${round}` }
  })
}

/** The rows of kills of one game, from all its kills in the order in which they happened. */
function streaksOf<K extends Kill>(kills: readonly K[], owGameId: string, fightMs: number): Streak<K>[] {
  const gapMs = clipHandlesFor(owGameId).clusterGapSec * 1000
  const streaks: { roundKey: string | undefined; kills: [K, ...K[]] }[] = []
  for (const { kill, roundKey } of withRounds(kills)) {
    const streak = streaks.at(-1)
    const isClose = ([first, ...others]: [K, ...K[]]) =>
      kill.round === first.round &&
      (kill.atMs - (others.at(-1) ?? first).atMs <= gapMs || kill.atMs - first.atMs <= fightMs)
    const goesOn = streak && streak.roundKey === roundKey && (roundKey !== undefined || isClose(streak.kills))
    if (goesOn) streak.kills.push(kill)
    else streaks.push({ roundKey, kills: [kill] })
  }
  return streaks.map((streak) => ({
    kills: streak.kills,
    ace: streak.kills.filter(({ aceEligible }) => aceEligible)[ACE_KILLS - 1],
  }))
}

/** The fights that a clip may show, from the kills in it. */
export const fightsOf = <K extends Kill>(kills: readonly K[], owGameId: string) => streaksOf(kills, owGameId, FIGHT_MS)

export interface StreakMoment<K extends Kill> {
  category: 'multikill' | 'ace'
  /** The kill that completed it. */
  kill: K
  kills: readonly [K, ...K[]]
}

export interface KillOfGame extends Kill {
  owGameId: string
}

/** The multi-kills and aces of a stream. An ace is also a multi-kill. */
export function killStreaks<K extends KillOfGame>(
  kills: readonly K[],
  leastKills: (owGameId: string) => number,
): StreakMoment<K>[] {
  const games = [...new Set(kills.map(({ owGameId }) => owGameId))]
  return games.flatMap((game) => {
    const ofGame = kills.filter(({ owGameId }) => owGameId === game)
    return streaksOf(ofGame, game, 0).flatMap(({ kills: row, ace }): StreakMoment<K>[] => [
      ...(ace ? [{ category: 'ace' as const, kill: ace, kills: row }] : []),
      ...(row.length >= leastKills(game)
        ? [{ category: 'multikill' as const, kill: row.at(-1) ?? row[0], kills: row }]
        : []),
    ])
  })
}

/** Whether a moment is the game's own report of a multi-kill that ends with this kill. */
export const isToldWith =
  (kill: Kill) =>
  ({ category, atMs }: { category: string; atMs: number }) =>
    TOLD_STREAKS.has(category) && Math.abs(atMs - kill.atMs) <= TOLD_WITHIN_MS

/**
 * The moments of a clip, with one more for each multi-kill, which has the number of kills. It replaces what the game
 * itself has reported about it.
 */
export function withStreaks<M extends PlayMoment>(
  owGameId: string,
  moments: readonly M[],
  leastKills: number,
): (M | PlayMoment)[] {
  const kills = moments.filter(({ category }) => category === 'kill').toSorted((a, b) => a.atMs - b.atMs)
  let whole: readonly (M | PlayMoment)[] = moments
  for (const { kills: row, ace } of fightsOf(kills, owGameId)) {
    const told = whole.filter((moment) => row.some((kill) => isToldWith(kill)(moment)))
    if (row.length < 2 || (!ace && told.length === 0 && row.length < leastKills)) continue
    const clutchSizes = row.flatMap(({ context }) => clutchSizeOf(context) ?? [])
    const completed = ace ?? row.at(-1) ?? row[0]
    const context = {
      ...completed.context,
      ...told.at(-1)?.context,
      ...(clutchSizes.length > 0 && { clutchSize: Math.max(...clutchSizes) }),
      multikillCount: row.length,
    }
    const streak = { ...completed, category: ace ? ('ace' as const) : ('multikill' as const), context }
    whole = [...whole.filter((moment) => !told.includes(moment)), streak]
  }
  return whole.toSorted((a, b) => a.atMs - b.atMs)
}
