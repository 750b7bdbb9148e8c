/*
 * Shapes a stored review for the client by resolving its author and game from their ids; the list
 * form wraps that same view and adds the two counts.
 */
import { talkView } from '../comments/views.ts'
import { findGameById } from '../games/catalogue.ts'
import { gameView } from '../games/views.ts'
import type { Viewer } from '../people/records.ts'
import type { Service } from '../topics.ts'
import type { Review } from './records.ts'

export function reviewView({ files, people }: Pick<Service, 'files' | 'people'>, review: Review) {
  const { ratingId, slug, rating, comment, playedOn, createdAt } = review
  // A game that the catalogue can't find becomes null in the result, so the review still shows.
  const game = findGameById(review.externalGameId)
  return {
    ratingId,
    slug,
    rating,
    comment,
    playedOn,
    createdAt,
    user: people.ownerCard(review.userId),
    externalGame: game ? gameView(files, game) : null,
  }
}

/** A review with its comments, as the feed and Explore list it. */
export function reviewItemView(service: Service, review: Review, viewer: Viewer) {
  // Comments are looked up by kind and id together, and a review's kind is `RATING`.
  const { commentCount } = talkView(service, { type: 'RATING', id: review.ratingId }, viewer)
  const reviewerFollowerCount = service.people.followerCount(review.userId)
  return { rating: reviewView(service, review), commentCount, reviewerFollowerCount }
}
