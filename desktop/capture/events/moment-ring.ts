import { defined } from '../../../shared/defined.ts'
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

/** The latest moments of play, from which every new clip takes its own. */
export interface GepMomentRing {
  add(moment: { owGameId: string; atMs: number; category: MomentCategory; context?: MomentContext }): void
  /** Both ends belong to the window. Other games may run behind the one that the clip shows. */
  within(startMs: number, endMs: number, isShown?: GameFilter): ClipMoment[]
  clear(): void
}

export function createGepMomentRing(): GepMomentRing {
  let moments: { owGameId: string; atMs: number; category: MomentCategory; context: MomentContext | undefined }[] = []
  return {
    add({ owGameId, atMs, category, context = {} }) {
      moments.push({ owGameId, atMs, category, context: Object.keys(context).length > 0 ? context : undefined })
      if (moments.some((moment) => moment.atMs < atMs - KEPT_MS))
        moments = moments.filter((moment) => moment.atMs >= atMs - KEPT_MS)
    },
    within: (startMs, endMs, isShown = anyGame) =>
      endMs > startMs
        ? moments
            .filter(({ owGameId, atMs }) => atMs >= startMs && atMs <= endMs && isShown(owGameId))
            .map(({ atMs, category, context }) =>
              defined({ atSec: (atMs - startMs) / 1000, category, source: 'gep-event' as const, context }),
            )
        : [],
    clear: () => void (moments = []),
  }
}
