/*
 * Turns a game into the flat set of values that its card shows, so that the card needs no rules of
 * its own. Missing texts and links become null, and the price and the source are turned into text
 * by the helpers for games.
 */
import { formatGamePrice } from '../../domain/games/game-price.ts'
import { gameSourceLabel } from '../../domain/games/game-sources.ts'
import { tagList } from '../../domain/games/game-tags.ts'
import type { Game } from '../../domain/games/game.ts'

/** What the card of a recommended game shows. */
export interface GameCardModel {
  readonly gameId: string
  readonly gameTitle: string
  readonly shortDescription: string | null
  readonly coverImageLink: string | null
  readonly price: string | null
  readonly trailerVideoUrl: string | null
  readonly trailerSource: string | null
  /** From 0 to 5. */
  readonly averageRating: number | null
  readonly gameTags: readonly string[]
  readonly themes: readonly string[]
  /**
   * Holds a single label, made from the game's source.
   */
  readonly gamePlatforms: readonly string[]
}

export function toGameCardModel(game: Game): GameCardModel {
  const gameTags = tagList(game.kestovaTags)
  // In lower case, so that a theme is left out if a tag already says the same in other capitals.
  // For the tag "shooter", the theme "Shooter" goes and "RPG" stays.
  const known = new Set(gameTags.map((tag) => tag.toLowerCase()))
  return {
    gameId: game.externalGameId,
    gameTitle: game.name,
    shortDescription: game.description ?? null,
    coverImageLink: game.storeImageUrl ?? null,
    price: formatGamePrice(game),
    trailerVideoUrl: game.trailerVideoUrl ?? null,
    trailerSource: game.trailerSource ?? null,
    averageRating: typeof game.aggregatedRating === 'number' ? game.aggregatedRating / 20 : null,
    gameTags,
    themes: tagList(game.themes).filter((theme) => !known.has(theme.toLowerCase())),
    gamePlatforms: [gameSourceLabel(game.source)],
  }
}
