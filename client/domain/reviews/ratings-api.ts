import { api, authJsonConfig, optionalAuthJsonConfig, path, withRequestKey } from '../../core/service/http.ts'
import { findResult, isGone, logged, orNull } from '../../core/service/quiet.ts'
import { ownReviewChanged } from './own-review-changes.ts'
import type { Rating } from './rating.ts'

/** How many players gave 1, 2, 3, 4 and 5 stars; a missing one counts 0. */
export type RatingDistribution = Readonly<Partial<Record<'1' | '2' | '3' | '4' | '5', number>>>

export interface RatingFields {
  readonly rating: number
  readonly comment?: string
  /** Null: the game is sold in no shop. */
  readonly playedOn?: string | null
}

interface RatingPage {
  readonly page?: number
  readonly size?: number
  /** Fields and directions, such as "rating,desc"; the first counts most. */
  readonly sort?: string | readonly string[]
}

const query = ({ page = 0, size = 10, sort }: RatingPage = {}) => ({ page, size, sort })

function announce(rating: Rating): Rating {
  void ownReviewChanged.trigger({ ratingId: rating.ratingId, rating })
  return rating
}

/** Reads of a player's own ratings carry the sign-in: a private player's are for few. */
export const useRatingApi = () => ({
  getRatingDistributionByExternalGameId: (externalGameId: string) =>
    logged(
      api.get<RatingDistribution>(
        path`/api/ratings/external-game/${externalGameId}/distribution`,
        optionalAuthJsonConfig(),
      ),
      'Error fetching rating distribution by external game:',
    ),
  getRatingsByExternalGameId: (externalGameId: string, page?: RatingPage) =>
    logged(
      api.get<readonly Rating[]>(path`/api/ratings/external-game/${externalGameId}`, {
        ...optionalAuthJsonConfig(),
        query: query(page),
      }),
      'Error fetching ratings by external game:',
    ),
  getRatingCountByExternalGameId: (externalGameId: string) =>
    logged(
      api.get<number>(path`/api/ratings/external-game/${externalGameId}/count`, optionalAuthJsonConfig()),
      'Error fetching rating count by external game:',
    ),
  /** Null when there is none, and when that can't be found out. */
  getCurrentUserRatingForExternalGame: async (externalGameId: string) =>
    (await orNull(
      api.get<Rating | undefined>(path`/api/ratings/external-game/${externalGameId}/current-user`, authJsonConfig()),
      'Error getting current user rating for external game:',
    )) || null,
  getRatingsByUserId: (userId: string, page?: RatingPage) =>
    logged(
      api.get<readonly Rating[]>(path`/api/ratings/user/${userId}`, {
        ...optionalAuthJsonConfig(),
        query: query(page),
      }),
      'Error fetching ratings by user:',
    ),
  getRatingCountByUserId: (userId: string) =>
    logged(
      api.get<number>(path`/api/ratings/user/${userId}/count`, optionalAuthJsonConfig()),
      'Error fetching rating count by user:',
    ),
  getRatingById: (ratingId: string) =>
    logged(api.get<Rating>(path`/api/ratings/${ratingId}`, optionalAuthJsonConfig()), 'Error fetching rating:'),
  /** By its slug or its id; it may be gone. */
  getReviewBySlug: (slug: string) =>
    findResult(
      api.get<Rating>(path`/api/ratings/slug/${slug}`, optionalAuthJsonConfig()),
      'Error fetching review by slug:',
    ),
  /** With the same key it is made once, however often it is asked for. */
  createRating: (fields: RatingFields & { readonly externalGameId: string }, key: string = crypto.randomUUID()) =>
    logged(
      api.post<Rating>('/api/ratings', fields, withRequestKey(authJsonConfig(), key)).then(announce),
      'Error creating rating:',
    ),
  updateRating: (ratingId: string, fields: RatingFields) =>
    logged(
      api.patch<Rating>(path`/api/ratings/${ratingId}`, fields, authJsonConfig()).then(announce),
      'Error updating rating:',
    ),
  /** False when it may still be there. */
  async deleteRating(ratingId: string) {
    const isDeleted = await isGone(
      api.delete(path`/api/ratings/${ratingId}`, authJsonConfig()),
      'Error deleting rating:',
    )
    if (isDeleted) void ownReviewChanged.trigger({ ratingId })
    return isDeleted
  },
})
