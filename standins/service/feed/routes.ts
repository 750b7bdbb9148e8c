/*
 * Answers the requests for the feed and for what players do with it. Players and guests share one
 * function for pages, which reads the query, gets the sorted entries, cuts out a page and turns
 * its entries into views. Players who haven't chosen topics are asked to do so first, except on
 * the tab of followed people. Clicks and impressions are only checked, while preferences and
 * dismissals are stored and shape the next page.
 */
import { z } from 'zod'
import { findGameById } from '../games/catalogue.ts'
import { forbidden, notFound } from '../http/refusal.ts'
import { route, type Route } from '../http/router.ts'
import type { Player, Viewer } from '../people/records.ts'
import type { Service } from '../topics.ts'
import { pageOfEntries } from './feed.ts'
import { CATEGORIES } from './records.ts'
import { feedItemView } from './views.ts'

const PAGE_SIZE = 24
/**
 * The limit is kept between 1 and this. A missing, unreadable or zero limit becomes 24, while -5
 * becomes 1 and 80 becomes 50.
 */
const MAX_PAGE_SIZE = 50

const impression = z.object({
  itemType: z.string().max(50),
  itemId: z.string().max(200),
  position: z.number().int().nonnegative(),
  reasonCode: z.string().max(50).optional(),
})

/**
 * Clicking and dismissing share this body. Of its fields, only the game's id is used by the
 * handlers.
 */
const gameOfFeed = z.object({
  gameId: z.string(),
  gameType: z.literal('EXTERNAL'),
  sessionId: z.string().max(100).optional(),
})

/**
 * The owner is checked first, so a request for someone else's feed is refused as forbidden whether
 * the game exists or not.
 */
function refuseUnknown(player: Player, userId: string, gameId: string) {
  if (player.userId !== userId) throw forbidden('This is another player’s feed')
  if (!findGameById(gameId)) throw notFound('game')
}

export function feedRoutes(service: Service): Route[] {
  const { people, follows, feed, settings } = service

  // Guests come here directly with an undefined viewer, players through pageFor.
  function page(viewer: Viewer, query: URLSearchParams, { onlyFollowed = false } = {}) {
    // With 'empty', the feed has no entries at all. Any other value that is set leaves out the
    // picks and keeps the posts. Both are reported as DEGRADED.
    const { degradedFeed } = settings
    const entries = degradedFeed === 'empty' ? [] : feed.entriesFor(viewer, { onlyFollowed })
    // A refresh ignores the cursor and begins at the top. Only the mixed feed starts over; the tab
    // of followed people ends with a null cursor.
    const { shown, ...rest } = pageOfEntries(degradedFeed ? entries.filter(({ post }) => post) : entries, {
      limit: Math.min(Math.max(Math.trunc(Number(query.get('limit'))) || PAGE_SIZE, 1), MAX_PAGE_SIZE),
      cursor: query.get('refresh') === 'true' ? null : query.get('cursor'),
      startsOver: !onlyFollowed,
    })
    // Items whose content is gone or hidden are dropped after the page was cut. So a page can have
    // fewer items than its limit, or none, and still have a next cursor.
    return {
      items: shown.map((entry) => feedItemView(service, entry, viewer)).filter((item) => item !== undefined),
      ...rest,
      railState: degradedFeed ? ('DEGRADED' as const) : null,
    }
  }

  function pageFor(player: Player, query: URLSearchParams) {
    const onlyFollowed = query.get('tab') === 'FOLLOWING'
    // The tab of followed people needs no chosen topics, because entriesFor ignores them there.
    if (onlyFollowed || feed.hasPreferences(player)) return page(player, query, { onlyFollowed })
    return { items: [], nextCursor: null, railState: 'NEEDS_CONFIGURATION' as const, restarted: false }
  }

  return [
    route('GET /api/feed', { access: 'player' }, ({ player, query }) => pageFor(player, query)),
    route('GET /api/guest/feed', { access: 'visitor' }, ({ query }) => page(undefined, query)),
    route('GET /api/feed/starter', { access: 'visitor' }, ({ player }) => ({
      starter: !player || !follows.hasAny(player),
      creators: people
        .cardsFor(player)
        .filter(({ verified, userId }) => verified && userId !== player?.userId)
        .map((user) => ({ user })),
    })),
    // The request is checked but not stored, because this feed doesn't depend on what people have seen.
    route(
      'POST /api/feed/impressions',
      { access: 'player', body: z.object({ impressions: z.array(impression).max(100) }) },
      () => undefined,
    ),
    route(
      'PATCH /api/users/me/feed-preferences',
      { access: 'player', body: z.object({ categories: z.array(z.enum(CATEGORIES)).min(1).max(100) }) },
      ({ player, body }) => ({ categories: feed.savePreferences(player, [...new Set(body.categories)]).categories }),
    ),
    route('POST /api/pathlume/feed/:userId/click', { access: 'player', body: gameOfFeed }, ({ player, params, body }) =>
      refuseUnknown(player, params.userId, body.gameId),
    ),
    route(
      'POST /api/pathlume/feed/:userId/dismiss',
      { access: 'player', body: gameOfFeed },
      ({ player, params, body }) => {
        // This has to come before storing, as it throws for a foreign feed or an unknown game.
        refuseUnknown(player, params.userId, body.gameId)
        feed.dismissGame(player, body.gameId)
      },
    ),
  ]
}
