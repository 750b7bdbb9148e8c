/*
 * Offers claims over HTTP: players submit and list their own, admins list and decide them, and
 * visitors see a user's verified games. Stored claims are turned into views before they are sent.
 * The staff view extends the player's view with the claimant's name, proof and contact details.
 */
import { z } from 'zod'
import { findGameById } from '../games/catalogue.ts'
import { gameView } from '../games/views.ts'
import { pageOf } from '../http/paging.ts'
import { notFound, Refusal } from '../http/refusal.ts'
import { reply, route, type Route } from '../http/router.ts'
import type { Service } from '../topics.ts'
import type { GameClaim } from './records.ts'

const newClaim = z.object({
  externalGameId: z.string(),
  proofUrl: z
    .string()
    .trim()
    .max(512, { abort: true }) // the time to compare it grows with the square of its length
    .regex(/^https?:\/\/[^\s/@]+\.\S+$/i, 'Not a web address'),
  contactEmail: z.string().trim().min(1).max(254).optional(),
  message: z.string().trim().min(1).max(1000).optional(),
})

/**
 * The note may be missing, null or empty. The decision routes store null for all three.
 */
const review = z.object({ note: z.string().trim().max(2048).nullish() })

export function gameClaimRoutes({ files, gameClaims, people }: Service): Route[] {
  // Fields are picked by name, so a field that is added to GameClaim later stays out of the
  // answers until it is named here.
  function view({ claimId, externalGameId, status, createdAt, reviewNote }: GameClaim) {
    const game = findGameById(externalGameId)
    if (!game) throw notFound('game')
    return { claimId, game: gameView(files, game), status, createdAt, reviewNote }
  }

  function staffView(claim: GameClaim) {
    const { userId, proofUrl, contactEmail, message, reviewedAt } = claim
    return {
      ...view(claim),
      displayName: people.ownerCard(userId).displayName,
      proofUrl,
      contactEmail,
      message,
      reviewedAt,
    }
  }

  // Approving and rejecting differ only in their path and status, so both routes are built here. A
  // claim that is already decided makes decide throw.
  const decision = (action: 'approve' | 'reject', status: 'APPROVED' | 'REJECTED') =>
    route(
      `POST /api/management/game-claims/:claimId/${action}`,
      { access: 'admin', body: review },
      ({ params, body: { note } }) =>
        staffView(gameClaims.decide(params.claimId, { status, reviewNote: note || null })),
    )

  return [
    route('GET /api/management/game-claims', { access: 'admin' }, ({ query }) =>
      pageOf(gameClaims.all(query.get('status')), query, staffView),
    ),
    decision('approve', 'APPROVED'),
    decision('reject', 'REJECTED'),
    route('POST /api/game-claims', { access: 'player', body: newClaim, perMinute: 20 }, ({ player, body }) => {
      // An unknown id gives undefined, which also differs from STEAM, so this one test refuses
      // unknown games too. The add method doesn't check the source itself.
      if (findGameById(body.externalGameId)?.source !== 'STEAM')
        throw new Refusal(400, 'NOT_ON_STEAM', 'There is no such game on Steam')
      return reply(201, view(gameClaims.add(player, body)))
    }),
    route('GET /api/game-claims/mine', { access: 'player' }, ({ player }) => gameClaims.ownedBy(player).map(view)),
    route('GET /api/users/:userId/verified-games', { access: 'visitor' }, ({ params, player }) =>
      gameClaims.verifiedGamesFor(player, params.userId).map((game) => ({ game: gameView(files, game) })),
    ),
  ]
}
