/*
 * Exposes the solo and shared decks over HTTP and enforces the number of swipes a day. Solo routes
 * carry a user id that must be the player's own, while shared ones carry the friend's id, which is
 * checked in pathlume. Both swipe routes follow one order: find out whether the swipe is a
 * repetition, check the quota, record the choice, then count it. Games leave as cards that also
 * tell whether they suit the player's taste.
 */
import { z } from 'zod'
import { gameView } from '../games/views.ts'
import { findGameById } from '../games/catalogue.ts'
import type { Game } from '../games/records.ts'
import { Refusal } from '../http/refusal.ts'
import { route, type Route } from '../http/router.ts'
import { refuseForeign } from '../people/own.ts'
import type { Player } from '../people/records.ts'
import type { Service } from '../topics.ts'
import type { SwipeDay } from './records.ts'

const choice = z.object({
  gameId: z.string().max(100),
  /** There is only one so far. */
  gameType: z.string().optional(),
  action: z.enum(['LIKE', 'DISLIKE']),
})
const DECK_SIZE = 20

/**
 * Missing, zero or non-numeric counts become the usual one, -5 becomes 1 and 500 becomes 50.
 */
const countOf = (asked: string | null, usual: number) => Math.min(Math.max(1, Number(asked) || usual), 50)

export function pathlumeRoutes({ pathlume, files }: Service): Route[] {
  const { days } = pathlume

  // The taste is worked out once here, and the returned function then serves all the cards of an
  // answer.
  function cardsFor(player: Player) {
    const isBestPick = pathlume.isBestPickFor(player)
    return (game: Game) => ({ externalGame: gameView(files, game), gameType: 'EXTERNAL', aiPicked: isBestPick(game) })
  }

  // Call this before the swipe is recorded. The refusal carries remaining and resetsAt, so that
  // the client can tell when to go on.
  function refuseUsedUp(player: Player, deck: SwipeDay['deck']) {
    const { remaining, resetsAt } = days.quota(player, deck)
    if (remaining > 0) return
    const error = 'QUOTA_EXCEEDED'
    throw new Refusal(429, error, 'No swipes are left today', {}, { error, remaining, resetsAt })
  }

  return [
    route('GET /api/pathlume/swipe/:userId', { access: 'player' }, ({ player, params, query }) => {
      refuseForeign(player, params.userId)
      const { status, readyAt, games } = pathlume.deckOf(player)
      return {
        items: games.slice(0, countOf(query.get('count'), DECK_SIZE)).map(cardsFor(player)),
        quota: days.quota(player, 'own'),
        poolStatus: status,
        poolSource: status === 'READY' ? 'TASTE' : 'NONE',
        recommendationsPending: status === 'BUILDING',
        estimatedReadyAt: readyAt,
      }
    }),
    route('GET /api/pathlume/swipe/:userId/quota', { access: 'player' }, ({ player, params }) => {
      refuseForeign(player, params.userId)
      return days.quota(player, 'own')
    }),
    route('POST /api/pathlume/swipe/:userId', { access: 'player', body: choice }, ({ player, params, body }) => {
      refuseForeign(player, params.userId)
      // A repeated request, whose answer was lost, doesn't count twice.
      const isRepeated = pathlume.hasSwiped(player, body)
      // A repetition passes even when nothing is left, since it uses up nothing.
      if (!isRepeated) refuseUsedUp(player, 'own')
      // The swipe is saved again in any case, so a player can turn a like into a dismissal without
      // using another swipe. Counting comes after it, so an unknown game, which throws here, costs
      // nothing.
      pathlume.swipe(player, body)
      if (!isRepeated) days.count(player, 'own')
      return days.quota(player, 'own')
    }),
    route('GET /api/pathlume/swipe/:userId/history', { access: 'player' }, ({ player, params, query }) => {
      refuseForeign(player, params.userId)
      // Any other value, or none, means likes.
      const swipes = pathlume.history(player, query.get('action') === 'DISLIKE' ? 'DISLIKE' : 'LIKE')
      return {
        items: swipes.slice(0, countOf(query.get('limit'), 10)).map(({ gameId, action, at }) => {
          const game = findGameById(gameId)
          // A game that has left the catalogue stays in the history, with null for its title,
          // cover and link.
          const { storeImageUrl = null, storeLink = null } = game ? gameView(files, game) : {}
          return {
            swipeId: `${player.userId}-${gameId}`,
            gameId,
            gameType: 'EXTERNAL',
            action,
            createdAt: at,
            gameTitle: game?.name ?? null,
            coverImageLink: storeImageUrl,
            storeLink: storeLink || null,
          }
        }),
      }
    }),
    route('GET /api/pathlume/swipe/:userId/personality', { access: 'player' }, ({ player, params }) => {
      refuseForeign(player, params.userId)
      return pathlume.personality(player)
    }),

    route('GET /api/pathlume/coop/quota', { access: 'player' }, ({ player }) => days.quota(player, 'coop')),
    route('GET /api/pathlume/coop/:partnerId/deck', { access: 'player' }, ({ player, params }) => ({
      recommendations: pathlume.sharedDeck(player, params.partnerId).slice(0, DECK_SIZE).map(cardsFor(player)),
    })),
    route(
      'POST /api/pathlume/coop/:partnerId/swipe',
      { access: 'player', body: choice },
      ({ player, params: { partnerId }, body }) => {
        // This must be asked before swipeWith, which writes the very row that is looked for here.
        const duplicate = pathlume.hasSwiped(player, body, partnerId)
        if (!duplicate) refuseUsedUp(player, 'coop')
        // Strangers are refused in this call, before anything is counted. A repeated like can
        // report the match again, so a client whose answer was lost still learns of it.
        const matched = pathlume.swipeWith(player, partnerId, body)
        if (!duplicate) days.count(player, 'coop')
        return { duplicate, matched, matchedGameId: matched ? body.gameId : null }
      },
    ),
    route('GET /api/pathlume/coop/:partnerId/matches', { access: 'player' }, ({ player, params, query }) => {
      const cardOf = cardsFor(player)
      return pathlume
        .matches(player, params.partnerId)
        .slice(0, countOf(query.get('limit'), 50))
        .flatMap(({ gameId, at }) => {
          // Unknown games are dropped after the limit was applied, so the answer can be shorter
          // than the limit even if there are more matches.
          const game = findGameById(gameId)
          return game ? { gameId, gameType: 'EXTERNAL', matchedAt: at, game: cardOf(game) } : []
        })
    }),
    route('DELETE /api/pathlume/coop/:partnerId/matches/:gameId', { access: 'player' }, ({ player, params }) => {
      pathlume.removeMatch(player, params.partnerId, params.gameId)
    }),
  ]
}
