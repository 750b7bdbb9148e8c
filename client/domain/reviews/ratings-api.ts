import type { Rating, RatingFields, RatingQuery } from '../../../shared/service/reviews.ts'
import { ask } from '../../core/service/ask.ts'
import { findResult, isGone, logged, quietly, retryOnceWhenLost } from '../../core/service/quiet.ts'
import { RATING } from '../../core/service/record-needs.ts'
import { ownReviewChanged } from './own-review-changes.ts'

function announce(rating: Rating): Rating {
  void ownReviewChanged.trigger({ ratingId: rating.ratingId, rating })
  return rating
}

/**
 * Reads carry the sign-in: a private player's ratings are for few. Every call but `getCurrentUserRatingForExternalGame`,
 * `getReviewBySlug` and `deleteRating` fails with what the service said, after a line in the log.
 */
export const useRatingApi = () => ({
  getRatingDistributionByExternalGameId: (externalGameId: string) =>
    logged(
      ask('GET /api/ratings/external-game/:externalGameId/distribution', { externalGameId }, { needs: {} }),
      'Error fetching rating distribution by external game:',
    ),
  getRatingsByExternalGameId: (externalGameId: string, { page = 0, size = 10, sort }: RatingQuery = {}) =>
    logged(
      ask(
        'GET /api/ratings/external-game/:externalGameId',
        { externalGameId, query: { page, size, sort } },
        { needs: [RATING] },
      ),
      'Error fetching ratings by external game:',
    ),
  getRatingCountByExternalGameId: (externalGameId: string) =>
    logged(
      ask('GET /api/ratings/external-game/:externalGameId/count', { externalGameId }, { needs: 0 }),
      'Error fetching rating count by external game:',
    ),
  /** Null when there is none, and when that can't be found out. */
  getCurrentUserRatingForExternalGame: (externalGameId: string): Promise<Rating | null> =>
    quietly(
      ask(
        'GET /api/ratings/external-game/:externalGameId/current-user',
        { externalGameId },
        { needs: { nothingOr: RATING } },
      ).then((rating) => rating ?? null),
      'Error getting current user rating for external game:',
      () => null,
    ),
  getRatingsByUserId: (userId: string, { page = 0, size = 10, sort }: RatingQuery = {}) =>
    logged(
      ask('GET /api/ratings/user/:userId', { userId, query: { page, size, sort } }, { needs: [RATING] }),
      'Error fetching ratings by user:',
    ),
  getRatingCountByUserId: (userId: string) =>
    logged(
      ask('GET /api/ratings/user/:userId/count', { userId }, { needs: 0 }),
      'Error fetching rating count by user:',
    ),
  getRatingById: (ratingId: string) =>
    logged(ask('GET /api/ratings/:ratingId', { ratingId }, { needs: RATING }), 'Error fetching rating:'),
  /** By its slug or its id; it may be gone. */
  getReviewBySlug: (slug: string) =>
    findResult(ask('GET /api/ratings/slug/:slug', { slug }, { needs: RATING }), 'Error fetching review by slug:'),
  /** With the same key it is made once, however often it is asked for. */
  createRating: (body: RatingFields & { readonly externalGameId: string }, requestKey: string = crypto.randomUUID()) =>
    logged(ask('POST /api/ratings', { body }, { requestKey, needs: RATING }).then(announce), 'Error creating rating:'),
  updateRating: (ratingId: string, body: RatingFields) =>
    logged(
      retryOnceWhenLost(() => ask('PATCH /api/ratings/:ratingId', { ratingId, body }, { needs: RATING })).then(
        announce,
      ),
      'Error updating rating:',
    ),
  /** False when it may still be there. */
  async deleteRating(ratingId: string) {
    const isDeleted = await isGone(() => ask('DELETE /api/ratings/:ratingId', { ratingId }), 'Error deleting rating:')
    if (isDeleted) void ownReviewChanged.trigger({ ratingId })
    return isDeleted
  },
})
