import { isStandaloneSource, storeSources } from '../games/game-sources.ts'

/** A game's entry in one shop. */
export interface StoreListing {
  externalGameId: string
  source: string
}

/** The game that a review is about. */
export interface ReviewGame {
  externalGameId: string
  name: string
  storeImageUrl?: string | undefined
  iconUrl?: string | undefined
  source?: string | undefined
  listings: readonly StoreListing[]
}

/** What search answers, playlists and reviews have in common about a game. */
export interface CatalogueGame {
  externalGameId: string
  name: string
  storeImageUrl?: string | null
  iconUrl?: string | null
  source?: string | null
  platforms?: readonly StoreListing[] | null
}

export interface ReviewRating {
  rating: number
  comment?: string | null
  playedOn?: string | null
  externalGame: CatalogueGame
}

export interface ReviewDraft {
  /** 0 until the player has chosen. */
  stars: number
  text: string
  /** Where the player has the game; empty for a game from no shop. */
  playedOn: string
}

export const REVIEW_MAX_STARS = 5
export const REVIEW_TEXT_MAX_LENGTH = 1000

export const toReviewGame = (game: CatalogueGame): ReviewGame => ({
  externalGameId: game.externalGameId,
  name: game.name,
  storeImageUrl: game.storeImageUrl ?? undefined,
  iconUrl: game.iconUrl ?? undefined,
  source: game.source ?? undefined,
  listings: (game.platforms ?? []).map(({ externalGameId, source }) => ({ externalGameId, source })),
})

/** The shops that sell the game, each once, its own entry first. */
export function reviewStoreListings({ externalGameId, source, listings }: ReviewGame): readonly StoreListing[] {
  const all = source ? [{ externalGameId, source }, ...listings] : listings
  const bySource = new Map<string, StoreListing>()
  for (const listing of all) {
    if (!isStandaloneSource(listing.source) && !bySource.has(listing.source)) bySource.set(listing.source, listing)
  }
  return [...bySource.values()]
}

/** Where the game can be played: first the shops that are known to sell it. */
export const playedOnOptions = (game: ReviewGame): readonly string[] => [
  ...new Set([...reviewStoreListings(game).map(({ source }) => source), ...storeSources]),
]

export const defaultPlayedOn = (game: ReviewGame): string => reviewStoreListings(game)[0]?.source ?? ''

export const listingIdForPlayedOn = (game: ReviewGame, source: string): string =>
  reviewStoreListings(game).find((listing) => listing.source === source)?.externalGameId ?? game.externalGameId

/** Finds a rating by any of the ids under which its game is sold. */
export function indexRatingsByGame<Rating extends ReviewRating>(
  ratings: readonly Rating[],
): ReadonlyMap<string, Rating> {
  const byGame = new Map<string, Rating>()
  for (const rating of ratings) {
    for (const { externalGameId } of [rating.externalGame, ...(rating.externalGame.platforms ?? [])]) {
      if (!byGame.has(externalGameId)) byGame.set(externalGameId, rating)
    }
  }
  return byGame
}

export const findRatingForGame = <Rating>(
  ratings: ReadonlyMap<string, Rating>,
  { externalGameId, listings }: ReviewGame,
): Rating | undefined =>
  [externalGameId, ...listings.map((listing) => listing.externalGameId)]
    .map((id) => ratings.get(id))
    .find((rating) => rating !== undefined)

export function ratingToDraft({ rating, comment, playedOn, externalGame }: ReviewRating): ReviewDraft {
  const source = isStandaloneSource(externalGame.source) ? '' : (externalGame.source ?? '')
  return { stars: rating, text: comment ?? '', playedOn: playedOn ?? source }
}

export const draftDiffers = (draft: ReviewDraft, other: ReviewDraft): boolean =>
  draft.stars !== other.stars || draft.text.trim() !== other.text.trim() || draft.playedOn !== other.playedOn

/** The stars that a key press chooses, or nothing for a key that chooses none. */
export function starKeyStep(key: string, stars: number): number | undefined {
  switch (key) {
    case 'ArrowRight':
    case 'ArrowUp':
      return Math.min(REVIEW_MAX_STARS, stars + 1)
    case 'ArrowLeft':
    case 'ArrowDown':
      return Math.max(1, stars - 1)
    case 'Home':
      return 1
    case 'End':
      return REVIEW_MAX_STARS
    default:
      return undefined
  }
}
