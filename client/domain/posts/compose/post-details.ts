import type { GameArt } from '../../games/art/game-art.ts'
import type { LibraryItem } from '../../captures/items.ts'
import { isRealGameName } from '../../games/game-names.ts'

/** The game that a post names. */
export interface PostedGame {
  name: string
  externalGameId?: string | undefined
  art?: GameArt | undefined
}

/** Undefined leaves the choice to the capture; null posts without a game. */
export type GameChoice = PostedGame | null | undefined

/** How far the file of a post is. */
export interface PostStatus {
  text: string
  tone?: 'done' | 'warn' | undefined
  /** In percent. */
  progress?: number | undefined
}

export const MAX_POST_CAPTION = 2200

export const detectedGame = ({ game }: LibraryItem, art?: GameArt | null): PostedGame | null =>
  isRealGameName(game) ? { name: game, art: art ?? undefined } : null
