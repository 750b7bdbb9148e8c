import { browseReviews } from '../../core/service/browse.ts'
import type { ReadResult } from '../../core/service/page.ts'
import { useRead } from '../../core/service/use-read.ts'
import { ownReviewChanged } from '../../domain/reviews/own-review-changes.ts'
import type { Rating, ReviewItem } from '../../domain/reviews/rating.ts'
import { useRatingApi } from '../../domain/reviews/ratings-api.ts'

export const MAX_OTHERS = 2

/** The review of a page, the reason if there is none, and other reviews of the same game. */
export function useReview(slug: string) {
  const { getReviewBySlug } = useRatingApi()
  const review = useRead(() => getReviewBySlug(slug))
  ownReviewChanged.on(({ ratingId }) => {
    if (ratingId === review.data?.ratingId) void review.refresh()
  })

  const others = useRead(() => readOthers(review.data), { by: () => review.data?.ratingId })

  return { review, others }
}

/** Loads one more than is shown, because the review itself may be among them. */
async function readOthers(review: Rating | undefined): Promise<ReadResult<readonly ReviewItem[]>> {
  const gameId = review?.externalGame?.externalGameId
  if (!gameId) return { status: 'ok', data: [] }
  const answer = await browseReviews({ page: 0, size: MAX_OTHERS + 1, sort: 'RECENT', games: [gameId] })
  if (answer.status !== 'ok') return answer
  const others = answer.data.content.filter(({ rating }) => rating.ratingId !== review.ratingId)
  return { status: 'ok', data: others.slice(0, MAX_OTHERS) }
}
