import { defined } from '../../../shared/defined.ts'
import { cleanGameTitle, isRealGameName, nameKeyOf } from '../../../shared/game-title.ts'
import { clampTitle } from '../../../shared/moments.ts'
import type { PostGame } from '../../../shared/records/library.ts'

function postedName(name: string) {
  const clean = clampTitle(cleanGameTitle(name))
  return isRealGameName(clean) ? clean : undefined
}

/**
 * The game that a post names, and whether what happened in the clip goes with it: a moment of one game must not stand
 * under the name of another.
 */
export function gameOfPost(
  ownGame: string,
  choice: PostGame | null | undefined,
): { game: PostGame; hasEvent: boolean } {
  if (choice === null) return { game: {}, hasEvent: false }
  const own = postedName(ownGame)
  if (choice === undefined) return { game: defined({ gameName: own }), hasEvent: true }
  const gameName = choice.gameName === undefined ? undefined : postedName(choice.gameName)
  return {
    game: defined({ gameName, externalGameId: choice.externalGameId }),
    hasEvent: own !== undefined && gameName !== undefined && nameKeyOf(own) === nameKeyOf(gameName),
  }
}
