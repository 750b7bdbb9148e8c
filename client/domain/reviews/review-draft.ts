import { isStandaloneSource, storeSources } from '../games/game-sources.ts'
import type { Game, GameListing } from '../games/game.ts'
import { MAX_STARS, type Rating } from './rating.ts'

export interface ReviewDraft {
  /** 0 until the player has chosen. */
  stars: number
  text: string
  /** Where the player has the game; empty for a game from no shop. */
  playedOn: string
}

export const REVIEW_TEXT_MAX_LENGTH = 1000

/** The shops that sell the game, each once, its own entry first. */
function shopListings({ externalGameId, source, platforms = [] }: Game): readonly GameListing[] {
  const all = source ? [{ externalGameId, source }, ...platforms] : platforms
  const bySource = new Map<string, GameListing>()
  for (const listing of all) {
    if (!isStandaloneSource(listing.source) && !bySource.has(listing.source)) bySource.set(listing.source, listing)
  }
  return [...bySource.values()]
}

/** Where the game can be played: first the shops that are known to sell it. */
export const playedOnOptions = (game: Game): readonly string[] => [
  ...new Set([...shopListings(game).map(({ source }) => source), ...storeSources]),
]

export const defaultPlayedOn = (game: Game): string => shopListings(game)[0]?.source ?? ''

export const listingIdForPlayedOn = (game: Game, source: string): string =>
  shopListings(game).find((listing) => listing.source === source)?.externalGameId ?? game.externalGameId

/** All the ids under which a game is sold. */
const idsOf = ({ externalGameId, platforms = [] }: Game) => [
  externalGameId,
  ...platforms.map((listing) => listing.externalGameId),
]

/** Finds a rating by any of the ids under which its game is sold. */
export function indexRatingsByGame(ratings: readonly Rating[]): ReadonlyMap<string, Rating> {
  const byGame = new Map<string, Rating>()
  for (const rating of ratings) {
    for (const id of rating.externalGame ? idsOf(rating.externalGame) : []) {
      if (!byGame.has(id)) byGame.set(id, rating)
    }
  }
  return byGame
}

export const findRatingForGame = (ratings: ReadonlyMap<string, Rating>, game: Game): Rating | undefined =>
  idsOf(game)
    .map((id) => ratings.get(id))
    .find((rating) => rating !== undefined)

export function ratingToDraft({ rating, comment, playedOn, externalGame }: Rating): ReviewDraft {
  const source = externalGame?.source ?? ''
  return { stars: rating, text: comment ?? '', playedOn: playedOn ?? (isStandaloneSource(source) ? '' : source) }
}

export const draftDiffers = (draft: ReviewDraft, other: ReviewDraft): boolean =>
  draft.stars !== other.stars || draft.text.trim() !== other.text.trim() || draft.playedOn !== other.playedOn

/** Applies the player's changes to the stored review, which another window may have changed since. */
export const rebaseReview = (draft: ReviewDraft, before: ReviewDraft, now: ReviewDraft): ReviewDraft => ({
  stars: draft.stars === before.stars ? now.stars : draft.stars,
  text: draft.text === before.text ? now.text : draft.text,
  playedOn: draft.playedOn === before.playedOn ? now.playedOn : draft.playedOn,
})

/** The stars that a key press chooses, or nothing for a key that chooses none. */
export function starKeyStep(key: string, stars: number): number | undefined {
  switch (key) {
    case 'ArrowRight':
    case 'ArrowUp':
      return Math.min(MAX_STARS, stars + 1)
    case 'ArrowLeft':
    case 'ArrowDown':
      return Math.max(1, stars - 1)
    case 'Home':
      return 1
    case 'End':
      return MAX_STARS
    default:
      return undefined
  }
}
