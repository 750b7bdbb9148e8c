import { formatGamePlatforms, gameSourceLabel } from '../games/game-sources.ts'
import type { Game } from '../games/game.ts'
import type { Person } from '../people/person.ts'

export const MAX_STARS = 5

/** What one player thinks of one game. Players read it as a review. */
export interface Rating {
  readonly ratingId: string
  readonly slug?: string | null
  /** In stars, from 0 to 5; players give whole ones. */
  readonly rating: number
  readonly comment?: string | null
  /** The shop or console on which its writer plays the game. */
  readonly playedOn?: string | null
  readonly createdAt: string
  readonly user: Person
  readonly externalGame?: Game | null
}

/** The service finds a review by either. */
export const reviewPath = ({ slug, ratingId }: Pick<Rating, 'slug' | 'ratingId'>) =>
  `/reviews/${encodeURIComponent(slug || ratingId)}`

/** A rating with the talk about it, as the feed and Explore list it. */
export interface ReviewItem {
  readonly rating: Rating
  readonly reviewerFollowerCount?: number | null
  commentCount?: number | null
}

/** With one decimal, as the player writes it: "4.0" or "4,0". */
export const formatScore = (rating: number, locale: string) =>
  rating.toLocaleString(locale, { minimumFractionDigits: 1, maximumFractionDigits: 1 })

/** A rating's page. */
export const reviewRoute = ({ slug, ratingId }: Pick<Rating, 'slug' | 'ratingId'>) => ({
  name: 'review',
  params: { slug: slug || ratingId },
})

/** The shops of which a rating tells, joined: the one where its writer plays, else all that sell the game. */
export function ratingPlatforms({ playedOn, externalGame }: Pick<Rating, 'playedOn' | 'externalGame'>): string {
  if (playedOn) return gameSourceLabel(playedOn)
  return externalGame ? formatGamePlatforms(externalGame) : ''
}

/** One icon a star, for a rating from 0 to 5 in halves. */
export const starIcons = (rating: number): readonly string[] =>
  Array.from({ length: MAX_STARS }, (_, index) => {
    const missing = index + 1 - rating
    if (missing <= 0) return 'tabler-star-filled'
    return missing <= 0.5 ? 'tabler-star-half-filled' : 'tabler-star'
  })
