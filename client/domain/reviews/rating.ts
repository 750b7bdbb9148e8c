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

/** A rating with the talk about it, as the feed and Explore list it. */
export interface ReviewItem {
  readonly rating: Rating
  readonly reviewerFollowerCount?: number | null
  commentCount?: number | null
}

/** One icon a star, for a rating from 0 to 5 in halves. */
export const starIcons = (rating: number): readonly string[] =>
  Array.from({ length: MAX_STARS }, (_, index) => {
    const missing = index + 1 - rating
    if (missing <= 0) return 'tabler-star-filled'
    return missing <= 0.5 ? 'tabler-star-half-filled' : 'tabler-star'
  })
