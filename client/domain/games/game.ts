import type { Game } from '../../../shared/service/games.ts'

export type { Game, GameListing } from '../../../shared/service/games.ts'

/** A game that the player has clips of. */
export interface ClippedGame {
  readonly game: Game
  readonly clipCount: number
}

/** A game's own page. */
export const gamePath = (externalGameId: string) => `/games/external/${encodeURIComponent(externalGameId)}`
