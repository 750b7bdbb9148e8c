import type { Store } from '../data/store.ts'
import { isSameGame } from '../games/catalogue.ts'
import { forbidden, notFound } from '../http/refusal.ts'
import type { ContentReports } from '../moderation/content-reports.ts'
import type { People } from '../people/people.ts'
import type { Player, Viewer } from '../people/records.ts'
import type { Review } from './records.ts'
import { sampleReviews } from './samples.ts'

export type Reviews = ReturnType<typeof createReviews>

interface ReviewsOptions {
  store: Store
  people: People
  contentReports: ContentReports
}

/** Players' reviews of games. Lists are newest first. */
export function createReviews({ store, people, contentReports }: ReviewsOptions) {
  const reviews = store.table<Review>('reviews', ({ ratingId }) => ratingId, sampleReviews)

  const maySee = (viewer: Viewer, { userId, ratingId }: Review) =>
    people.mayRead(viewer, userId) &&
    !contentReports.isWithheld('RATING', ratingId, { isOwn: viewer?.userId === userId })

  function shown(review: Review | undefined, viewer: Viewer) {
    if (!review || !maySee(viewer, review)) throw notFound('review')
    return review
  }

  const findFor = (viewer: Viewer, ratingId: string) => shown(reviews.get(ratingId), viewer)

  return {
    findFor,
    /** For moderation: finds the review whoever may see it. */
    get: (ratingId: string) => reviews.get(ratingId),
    /** All reviews by the player, including those that staff have taken down. */
    keptBy: (player: Player) => reviews.filter(({ userId }) => userId === player.userId),
    /** Finds a review by its slug or its id. */
    findBySlugFor: (viewer: Viewer, slug: string) =>
      shown(reviews.find((review) => review.slug === slug) ?? reviews.get(slug), viewer),
    visibleTo: (viewer: Viewer) =>
      reviews.filter((review) => maySee(viewer, review)).toSorted((a, b) => b.createdAt.localeCompare(a.createdAt)),
    /** The player's review of a game. There is only one, whatever shop it was written for. */
    writtenBy: (player: Player, externalGameId: string) =>
      reviews.find(
        (review) =>
          review.userId === player.userId &&
          isSameGame(review.externalGameId, externalGameId) &&
          maySee(player, review),
      ),
    madeBy: (requestKey: string) => reviews.find((review) => review.requestKey === requestKey),
    findOwn(player: Player, ratingId: string) {
      const found = findFor(player, ratingId)
      if (found.userId !== player.userId) throw forbidden('This review is not yours')
      return found
    },
    put: (review: Review) => reviews.put(review),
    remove({ ratingId }: Review) {
      reviews.remove((each) => each.ratingId === ratingId)
    },
  }
}
