/*
 * Turns an ended session into what the player looks back on: its paths select listed clips, which
 * are sorted and given their best moment of the game.
 */
import type { ReviewedClip, SessionReview } from '../../../shared/bridge/game-state.ts'
import { type MomentCategory, rankMoments, type ScoringMoment } from '../../../shared/moments.ts'
import type { LibraryClip } from '../../../shared/records/library.ts'
import { newestFirst } from '../library-core.ts'
import { sameFileKey } from '../list/processing.ts'
import type { EndedSession } from './play-sessions.ts'

type GameMoment = ScoringMoment & { category: NonNullable<ReviewedClip['moment']> }

/**
 * Moments of these categories never label a clip.
 */
const NOT_OF_THE_GAME = new Set<MomentCategory>(['custom', 'audio_peak'])
const isOfTheGame = (moment: ScoringMoment): moment is GameMoment => !NOT_OF_THE_GAME.has(moment.category)

/** The clips and moments of a play session, for the player to look back on. Undefined when none of its clips is left. */
export function buildSessionReview(
  { startedAtMs, endedAtMs, clipPaths }: EndedSession,
  clips: readonly LibraryClip[],
  momentsOf: (clipPath: string) => readonly ScoringMoment[],
): SessionReview | undefined {
  // Both sides go through the same key, so paths are not compared letter by letter.
  const taken = new Set(clipPaths.map(sameFileKey))
  const ofSession = clips
    .filter(({ filePath }) => taken.has(sameFileKey(filePath)))
    .toSorted(newestFirst)
    .map((clip): ReviewedClip => {
      // With nothing left after the filter, best is undefined and the clip passes through
      // unchanged.
      const [best] = rankMoments(momentsOf(clip.filePath).filter(isOfTheGame))
      return best ? { ...clip, moment: best.category } : clip
    })
  return ofSession.length > 0 ? { startedAtMs, endedAtMs, clips: ofSession } : undefined
}
