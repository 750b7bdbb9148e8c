import { randomUUID } from 'node:crypto'
import { z } from 'zod'
import { findGameById } from '../games/catalogue.ts'
import { rowsOfPage, sorted } from '../http/paging.ts'
import { Refusal, notFound } from '../http/refusal.ts'
import { reply, route, type Route } from '../http/router.ts'
import type { Viewer } from '../people/records.ts'
import type { Service } from '../topics.ts'
import type { Review } from './records.ts'
import { reviewView } from './views.ts'

const opinion = z.object({
  rating: z.number().int().min(1).max(5),
  comment: z.string().trim().max(1000).optional(),
  playedOn: z.enum(['STEAM', 'EPIC', 'NINTENDO', 'XBOX', 'PLAYSTATION', 'STANDALONE']).optional(),
})

/** Reviews, which the service's paths call ratings. */
export function reviewRoutes(service: Service): Route[] {
  const { reviews, comments, now } = service
  const view = (review: Review) => reviewView(service, review)

  const ofPlayer = (userId: string, viewer: Viewer) =>
    reviews.visibleTo(viewer).filter((review) => review.userId === userId)
  const ofGame = (externalGameId: string, viewer?: Viewer) =>
    reviews.visibleTo(viewer).filter((review) => review.externalGameId === externalGameId)

  const access = 'player'
  const game = '/api/ratings/external-game/:gameId'
  return [
    route(`GET ${game}`, { access: 'visitor' }, ({ player, params, query }) =>
      rowsOfPage(sorted(ofGame(params.gameId, player), query), query, 10).map(view),
    ),
    route(`GET ${game}/count`, { access: 'visitor' }, ({ player, params }) => ofGame(params.gameId, player).length),
    route(`GET ${game}/distribution`, { access: 'visitor' }, ({ player, params }) => {
      const stars = ofGame(params.gameId, player).map(({ rating }) => rating)
      return Object.fromEntries([1, 2, 3, 4, 5].map((count) => [count, stars.filter((each) => each === count).length]))
    }),
    route(
      `GET ${game}/user-has-rated`,
      { access },
      ({ player, params }) => reviews.writtenBy(player, params.gameId) !== undefined,
    ),
    route(`GET ${game}/current-user`, { access }, ({ player, params }) => {
      const own = reviews.writtenBy(player, params.gameId)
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
      { access, body: opinion.extend({ externalGameId: z.string() }), perMinute: 20 },
      ({ player, body }) => {
        const found = findGameById(body.externalGameId)
        if (!found) throw notFound('game')
        if (reviews.writtenBy(player, body.externalGameId)) {
          throw new Refusal(409, 'HAS_RATED', 'You have reviewed this game')
        }
        const ratingId = randomUUID()
        const slug = `${found.hashtag}-${ratingId.slice(0, 8)}`
        const createdAt = new Date(now()).toISOString()
        return reply(201, view(reviews.put({ ...body, ratingId, slug, userId: player.userId, createdAt })))
      },
    ),
    route('PATCH /api/ratings/:ratingId', { access, body: opinion }, ({ player, params, body }) => {
      const review = reviews.findOwn(player, params.ratingId)
      return view(reviews.put({ ...review, ...body, playedOn: body.playedOn ?? review.playedOn }))
    }),
    route('DELETE /api/ratings/:ratingId', { access }, ({ player, params }) => {
      const review = reviews.findOwn(player, params.ratingId)
      reviews.remove(review)
      comments.removeFrom({ type: 'RATING', id: review.ratingId })
    }),
  ]
}
