import type { GameArt } from './art/game-art.ts'
import { isRealGameName } from './game-names.ts'
import type { Game } from './game.ts'

/** The game of a capture or a post. */
export interface GamePick {
  readonly name: string
  /** Missing for a game that is known by its name only. */
  readonly externalGameId?: string | undefined
  readonly art?: GameArt | undefined
}

/** Undefined leaves the choice to the capture; null is no game. */
export type GameChoice = GamePick | null | undefined

function artOf({ iconUrl, storeImageUrl }: Game): GameArt | undefined {
  if (iconUrl) return { url: iconUrl, kind: 'icon' }
  return storeImageUrl ? { url: storeImageUrl, kind: 'cover' } : undefined
}

export const pickOfGame = (game: Game): GamePick => ({
  name: game.name,
  externalGameId: game.externalGameId,
  art: artOf(game),
})

export const pickOfDetected = (name: string | null | undefined, art?: GameArt | null): GamePick | null =>
  isRealGameName(name) ? { name: name.trim(), art: art ?? undefined } : null

/** As uploads name the game. */
export const gameRefOf = (choice: GameChoice) =>
  choice && { gameName: choice.name, ...(choice.externalGameId && { externalGameId: choice.externalGameId }) }

/** As posts name the game, which is the detected one until the player chooses. */
export function gameFieldsOf(choice: GameChoice, detected: string | null | undefined) {
  return choice === null ? { noGame: true } : (gameRefOf(choice ?? pickOfDetected(detected)) ?? {})
}
