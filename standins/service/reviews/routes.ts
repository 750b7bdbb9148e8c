/*
 * Serves reviews over HTTP: lists, counts and single reviews for visitors, and writing, changing
 * and removing for the player who wrote them. Reads start from what the viewer may see, so counts
 * and star distributions leave out hidden reviews as well. Writes go through the reviews store,
 * then tell the players mentioned in the comment. Answers that contain a review are shaped by
 * reviewView.
 */
import { randomUUID } from 'node:crypto'
import { z } from 'zod'
import { findGameById, isSameGame } from '../games/catalogue.ts'
import { createOnce } from '../http/once.ts'
import { rowsOfPage, sorted } from '../http/paging.ts'
import { Refusal, notFound } from '../http/refusal.ts'
import { reply, route, type Route } from '../http/router.ts'
import { tellMentioned } from '../notifications/mentions.ts'
import type { Player, Viewer } from '../people/records.ts'
import type { Service } from '../topics.ts'
import type { Review } from './records.ts'
import { reviewView } from './views.ts'

const SHOPS = new Set(['STEAM', 'EPIC', 'NINTENDO', 'XBOX', 'PLAYSTATION', 'STANDALONE'])

const opinion = z.object({
  rating: z.number().int().min(1).max(5),
  comment: z.string().trim().max(1000).optional(),
  /** Null removes the value. */
  playedOn: z
    .string()
    .refine((shop) => SHOPS.has(shop), 'No shop')
    .nullish(),
})

/** The routes for reviews, which are called ratings in the paths. */
export function reviewRoutes(service: Service): Route[] {
  const { reviews, comments, now } = service
  const view = (review: Review) => reviewView(service, review)

  const ofPlayer = (userId: string, viewer: Viewer) =>
    reviews.visibleTo(viewer).filter((review) => review.userId === userId)
  // Compares with isSameGame instead of the plain id, so that reviews written under another shop's
  // id of the game are found, too. Without a viewer, this gives what a visitor who isn't signed in
  // may see.
  const ofGame = (externalGameId: string, viewer?: Viewer) =>
    reviews.visibleTo(viewer).filter((review) => isSameGame(review.externalGameId, externalGameId))

  // Looks up the review that an earlier request with the same key has created, so that a repeated
  // request gets that review instead of making another.
  const once = createOnce(reviews.madeBy)

  // `before` is the review as it was before a change, and is missing for a new one. Its comment
  // goes along so that old and new mentions can be told apart.
  function announce(player: Player, { ratingId, slug, comment }: Review, before?: Review) {
    tellMentioned(service, player, {
      text: comment,
      before: before?.comment,
      type: 'MENTIONED_IN_COMMENT',
      notice: 'mentionedInReview',
      quoted: { type: 'RATING', id: ratingId },
      metadata: { targetType: 'RATING', targetId: ratingId, targetSlug: slug },
    })
  }

  const access = 'player'
  const game = '/api/ratings/external-game/:externalGameId'
  // In the lists, `view` comes last, so that just the rows of the wanted page are turned into
  // answers.
  return [
    route(`GET ${game}`, { access: 'visitor' }, ({ player, params, query }) =>
      rowsOfPage(sorted(ofGame(params.externalGameId, player), query), query, 10).map(view),
    ),
    route(
      `GET ${game}/count`,
      { access: 'visitor' },
      ({ player, params }) => ofGame(params.externalGameId, player).length,
    ),
    route(`GET ${game}/distribution`, { access: 'visitor' }, ({ player, params }) => {
      const stars = ofGame(params.externalGameId, player).map(({ rating }) => rating)
      const countOf = (count: number) => stars.filter((each) => each === count).length
      // Each number of stars has an entry, even with no reviews: ratings of 5, 5 and 3 give 0, 0,
      // 1, 0 and 2.
      return { 1: countOf(1), 2: countOf(2), 3: countOf(3), 4: countOf(4), 5: countOf(5) }
    }),
    route(
      `GET ${game}/user-has-rated`,
      { access },
      ({ player, params }) => reviews.writtenBy(player, params.externalGameId) !== undefined,
    ),
    route(`GET ${game}/current-user`, { access }, ({ player, params }) => {
      // Having no review yet is a normal answer here, not an error, so undefined is passed on.
      const own = reviews.writtenBy(player, params.externalGameId)
      return own && view(own)
    }),
    route('GET /api/ratings/user/:userId', { access: 'visitor' }, ({ player, params, query }) =>
      rowsOfPage(sorted(ofPlayer(params.userId, player), query), query, 10).map(view),
    ),
    route(
      'GET /api/ratings/user/:userId/count',
      { access: 'visitor' },
      ({ player, params }) => ofPlayer(params.userId, player).length,
    ),
    route('GET /api/ratings/slug/:slug', { access: 'visitor' }, ({ player, params }) =>
      view(reviews.findBySlugFor(player, params.slug)),
    ),
    route('GET /api/ratings/:ratingId', { access: 'visitor' }, ({ player, params }) =>
      view(reviews.findFor(player, params.ratingId)),
    ),
    route(
      'POST /api/ratings',
      { access: 'author', body: opinion.extend({ externalGameId: z.string() }), perMinute: 20 },
      async (call) => {
        const { player, body } = call
        const reviewed = findGameById(body.externalGameId)
        if (!reviewed) throw notFound('game')
        // The check for an earlier review has to be inside this callback. Made before it, a
        // repeated request would be refused because of the very review that it created. The
        // mentions are told inside as well, so a repeat doesn't tell them again.
        const review = await once(call, async (requestKey) => {
          if (reviews.writtenBy(player, body.externalGameId)) {
            throw new Refusal(409, 'HAS_RATED', 'You have reviewed this game')
          }
          // Nothing is awaited between the check above and this put, so two requests in the same
          // process can't both pass the check. The start of the id keeps slugs of the same game
          // apart.
          const ratingId = randomUUID()
          const added = reviews.put({
            ...body,
            ratingId,
            slug: `${reviewed.hashtag}-${ratingId.slice(0, 8)}`,
            userId: player.userId,
            requestKey,
            createdAt: new Date(now()).toISOString(),
          })
          announce(player, added)
          return added
        })
        return reply(201, view(review))
      },
    ),
    route('PATCH /api/ratings/:ratingId', { access: 'author', body: opinion }, ({ player, params, body }) => {
      const before = reviews.findOwn(player, params.ratingId)
      // A default replaces undefined but not null, so leaving out playedOn keeps the earlier shop,
      // while null clears it.
      const { playedOn = before.playedOn, ...opinions } = body
      // The earlier review is spread first, so its id, slug, author and creation time survive the
      // change.
      const review = reviews.put({ ...before, ...opinions, playedOn })
      announce(player, review, before)
      return view(review)
    }),
    route('DELETE /api/ratings/:ratingId', { access }, ({ player, params }) => {
      // Throws if the review is hidden from the player or belongs to someone else, before anything
      // is removed. The comments under the review go with it, as they would have nothing left to
      // belong to.
      const review = reviews.findOwn(player, params.ratingId)
      reviews.remove(review)
      comments.removeFrom({ type: 'RATING', id: review.ratingId })
    }),
  ]
}
