import { defined } from '../../../shared/defined.ts'
import { type PlayMoment, withStreaks } from '../../../shared/game-events/kill-streaks.ts'
import type { MomentCategory, MomentContext } from '../../../shared/moments.ts'
import type { MomentSource } from '../../../shared/records/clip-manifest.ts'

/** A little more than the longest clip. */
const KEPT_MS = 330_000

/** Picks games by the numbers that their events go by. */
export type GameFilter = (owGameId: string) => boolean
export const anyGame: GameFilter = () => true

/** A moment on a clip's own timeline. */
export interface ClipMoment {
  atSec: number
  category: MomentCategory
  source: MomentSource
  context?: MomentContext
}

interface RingMoment extends PlayMoment {
  owGameId: string
}

/** The latest moments of play, from which every new clip takes its own. */
export interface GepMomentRing {
  add(moment: RingMoment): void
  /** Both ends belong to the window. Other games may run behind the one that the clip shows. */
  within(startMs: number, endMs: number, isShown?: GameFilter): ClipMoment[]
}

/** `leastKills`: how many kills make one moment more. */
export function createGepMomentRing(leastKills: (owGameId: string) => number): GepMomentRing {
  let moments: readonly RingMoment[] = []

  const wholeOf = (shown: readonly RingMoment[]) =>
    [...new Set(shown.map(({ owGameId }) => owGameId))].flatMap((game) => {
      const ofGame = shown.filter(({ owGameId }) => owGameId === game)
      return withStreaks(game, ofGame, leastKills(game))
    })

  return {
    add(moment) {
      moments = [...moments, moment].filter(({ atMs }) => atMs >= moment.atMs - KEPT_MS)
    },
    within: (startMs, endMs, isShown = anyGame) =>
      endMs > startMs
        ? wholeOf(moments.filter(({ owGameId, atMs }) => atMs >= startMs && atMs <= endMs && isShown(owGameId))).map(
            ({ atMs, category, context = {} }) =>
              defined({
                atSec: (atMs - startMs) / 1000,
                category,
                source: 'gep-event' as const,
                context: Object.keys(context).length > 0 ? context : undefined,
              }),
          )
        : [],
  }
}
