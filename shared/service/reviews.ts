import type { Game } from './games.ts'
import type { PageQuery } from './pages.ts'
import type { Person } from './people.ts'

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

/** How many players gave 1, 2, 3, 4 and 5 stars; a missing one counts 0. */
export type RatingDistribution = Readonly<Partial<Record<'1' | '2' | '3' | '4' | '5', number>>>

export interface RatingFields {
  readonly rating: number
  readonly comment?: string
  /** Null: the game is sold in no shop. */
  readonly playedOn?: string | null
}

export interface RatingQuery extends PageQuery {
  /** Fields and directions, such as "rating,desc"; the first counts most. */
  readonly sort?: string | readonly string[] | undefined
}

export interface ReviewCalls {
  'GET /api/ratings/external-game/:externalGameId': { query: RatingQuery; answer: readonly Rating[] }
  'GET /api/ratings/external-game/:externalGameId/count': { answer: number }
  'GET /api/ratings/external-game/:externalGameId/user-has-rated': { answer: boolean }
  'GET /api/ratings/external-game/:externalGameId/distribution': { answer: RatingDistribution }
  /** Nothing when the player has written none. */
  'GET /api/ratings/external-game/:externalGameId/current-user': { answer: Rating | undefined }
  'GET /api/ratings/user/:userId': { query: RatingQuery; answer: readonly Rating[] }
  'GET /api/ratings/user/:userId/count': { answer: number }
  'GET /api/ratings/:ratingId': { answer: Rating }
  /** By its slug or its id. */
  'GET /api/ratings/slug/:slug': { answer: Rating }
  'POST /api/ratings': { body: RatingFields & { readonly externalGameId: string }; answer: Rating }
  'PATCH /api/ratings/:ratingId': { body: RatingFields; answer: Rating }
  'DELETE /api/ratings/:ratingId': object
}
