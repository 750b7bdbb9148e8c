/*
 * Keeps the swipes of players and derives from them their decks, taste, history and matches with
 * friends. One table holds both solo and shared swipes, told apart by partnerId, and a match isn't
 * stored but found by comparing the rows of both friends. A solo deck first needs a pool, which
 * deckOf starts on the first visit and which is ready after a short delay. The shared functions
 * check the friendship before they read, write or notify.
 */
import type { PoolStatus } from '../../../shared/service/pathlume.ts'
import type { Achievements } from '../achievements/achievements.ts'
import type { Store } from '../data/store.ts'
import { findGameById, games } from '../games/catalogue.ts'
import type { Game } from '../games/records.ts'
import { forbidden, notFound } from '../http/refusal.ts'
import type { Notifications } from '../notifications/notifications.ts'
import type { Follows } from '../people/follows.ts'
import type { Player } from '../people/records.ts'
import type { Pool, Swipe } from './records.ts'
import { sampleSwipes } from './samples.ts'
import { createSwipeDays } from './swipe-days.ts'
import { createTaste, LIKES_FOR_PERSONALITY, personalityOf } from './taste.ts'

const BUILDING_MS = 4000
const SESSION_MS = 3_600_000

/** Leaves out games of which only the name is known. */
const offered = games.filter(({ priceInCents }) => priceInCents !== undefined)

/**
 * ISO timestamps in one format sort correctly as text.
 */
const newestFirst = (rows: readonly Swipe[]) => rows.toSorted((a, b) => b.at.localeCompare(a.at))
/**
 * Repeated ids count once, at their first position, and ids that the catalogue doesn't know are
 * dropped.
 */
const gamesIn = (rows: readonly Swipe[]) =>
  [...new Set(rows.map(({ gameId }) => gameId))].flatMap((id) => findGameById(id) ?? [])
const isLike = ({ action }: Swipe) => action === 'LIKE'

interface PathlumeOptions {
  store: Store
  follows: Follows
  notifications: Notifications
  achievements: Achievements
  now: () => number
}

export type Choice = Pick<Swipe, 'gameId' | 'action'>

/** Decks of games that players like or dismiss, alone or with a friend. */
export function createPathlume({ store, follows, notifications, achievements, now }: PathlumeOptions) {
  // The key has an empty partner for a solo swipe, so the same game can be chosen alone and with
  // each friend independently. Swiping it again in the same deck replaces the earlier row.
  const swipes = store.table<Swipe>(
    'swipes',
    ({ userId, partnerId = '', gameId }) => `${userId} ${partnerId} ${gameId}`,
    sampleSwipes,
  )
  const pools = store.table<Pool>('pathlume-pools', ({ userId }) => userId)
  const days = createSwipeDays({ store, now, achievementsOf: ({ userId }) => achievements.earned(userId).length })
  /** When each pair of friends last started, by their sorted ids. */
  const sessions = new Map<string, number>()

  // Without a partnerId, the comparison with undefined selects just the solo swipes.
  const swipesOf = (userId: string, partnerId?: string) =>
    newestFirst(swipes.filter((swipe) => swipe.userId === userId && swipe.partnerId === partnerId))

  // Taste draws on solo and shared swipes alike. A game that was liked in one deck and dismissed
  // in another counts on both sides.
  function tasteOf({ userId }: Player) {
    const all = swipes.filter((swipe) => swipe.userId === userId)
    return createTaste(gamesIn(all.filter(isLike)), gamesIn(all.filter((swipe) => !isLike(swipe))), userId)
  }

  // The pool is stored at once with a future readyAt, so that requests in the meantime find it and
  // don't start another.
  function build({ userId }: Player): Pool {
    const pool = pools.put({ userId, readyAt: new Date(now() + BUILDING_MS).toISOString() })
    setTimeout(() => {
      // The pool may have been removed or replaced while the timer ran, for example by setPool or
      // forget. Then this notice would be out of date.
      if (pools.get(userId) !== pool) return
      notifications.notify(userId, { type: 'SWIPE_POOL_READY', notice: 'gamesPicked' })
    }, BUILDING_MS).unref()
    return pool
  }

  /** The next games for the player or, if there are none, the reason. */
  function deckOf(player: Player): { status: PoolStatus; readyAt: string | null; games: readonly Game[] } {
    // A reason in lacks goes before the time, so such a pool is never shown as building.
    const { readyAt, lacks } = pools.get(player.userId) ?? build(player)
    if (lacks) return { status: lacks, readyAt: null, games: [] }
    if (Date.parse(readyAt) > now()) return { status: 'BUILDING', readyAt, games: [] }
    const seen = new Set(swipesOf(player.userId).map(({ gameId }) => gameId))
    const left = offered.filter(({ externalGameId }) => !seen.has(externalGameId))
    return { status: left.length > 0 ? 'READY' : 'NO_INVENTORY', readyAt: null, games: tasteOf(player).inOrder(left) }
  }

  // Unknown games are refused before anything is written.
  function record({ userId }: Player, { gameId, action }: Choice, partnerId?: string) {
    if (!findGameById(gameId)) throw notFound('game')
    swipes.put({ userId, gameId, action, at: new Date(now()).toISOString(), ...(partnerId && { partnerId }) })
  }

  function refuseStranger(player: Player, partnerId: string) {
    if (!follows.isFriend(player.userId, partnerId)) throw forbidden('Only friends choose games together')
  }

  /** The friend is notified once for each session, not whenever the deck is opened. */
  function beginSession({ userId }: Player, partnerId: string) {
    // Sorting makes the key the same whichever friend opens the deck.
    const pair = [userId, partnerId].toSorted().join(' ')
    // A pair without an entry gives Infinity, so its first session starts. If one friend opens the
    // deck at 12:00, openings until just before 13:00 notify nobody, and they don't extend the
    // hour either.
    if (now() - (sessions.get(pair) ?? -Infinity) < SESSION_MS) return
    sessions.set(pair, now())
    notifications.notify(partnerId, {
      type: 'COOP_SESSION_STARTED',
      notice: 'coopStarted',
      actorId: userId,
      metadata: { partnerId: userId },
    })
  }

  return {
    days,
    deckOf,
    isBestPickFor(player: Player) {
      return tasteOf(player).isBestPick
    },
    hasSwiped: ({ userId }: Player, { gameId }: Choice, partnerId = '') =>
      swipes.get(`${userId} ${partnerId} ${gameId}`) !== undefined,
    swipe: (player: Player, choice: Choice) => record(player, choice),
    /** Latest first. */
    history: ({ userId }: Player, action: Swipe['action']) =>
      swipesOf(userId).filter((swipe) => swipe.action === action),
    personality({ userId }: Player) {
      // Likes from shared decks don't count towards the personality.
      const liked = gamesIn(swipesOf(userId).filter(isLike))
      return {
        likes: liked.length,
        threshold: LIKES_FOR_PERSONALITY,
        personality: personalityOf(liked, offered),
      }
    },

    /**
     * The games that neither has dismissed and the player hasn't chosen yet. A few that the friend likes come first.
     */
    sharedDeck(player: Player, partnerId: string): Game[] {
      // The check has to come first, or a stranger would be told of a session.
      refuseStranger(player, partnerId)
      beginSession(player, partnerId)
      const theirs = swipesOf(partnerId, player.userId)
      // The player's own swipes leave the deck whatever they were, but the friend's only if they
      // were dismissals. A game that the friend likes must stay, or it could never become a match.
      const done = [...swipesOf(player.userId, partnerId), ...theirs.filter((swipe) => !isLike(swipe))]
      const gone = new Set(done.map(({ gameId }) => gameId))
      return tasteOf(player).inOrder(offered.filter(({ externalGameId }) => !gone.has(externalGameId)))
    },
    /** Returns true if it is a match. The friend is notified of that. */
    swipeWith(player: Player, partnerId: string, choice: Choice): boolean {
      refuseStranger(player, partnerId)
      // The choice is saved even if it makes no match, because the friend's later swipe looks for
      // it.
      record(player, choice, partnerId)
      const { gameId, action } = choice
      // The friend receives this, so the partner in it is the player.
      const metadata = { partnerId: player.userId, gameId, gameType: 'EXTERNAL' }
      if (action === 'DISLIKE') {
        notifications.signal(partnerId, 'COOP_CARD_PASSED', metadata)
        return false
      }
      // The ids are swapped here: this is the friend's row, in which the player is the partner.
      const theirs = swipes.get(`${partnerId} ${player.userId} ${gameId}`)
      if (!theirs || !isLike(theirs)) return false
      notifications.notify(partnerId, {
        type: 'COOP_GAME_MATCHED',
        notice: 'gameMatched',
        values: { name: player.displayName, game: findGameById(gameId)?.name ?? '' },
        metadata,
        oncePerDay: `${player.userId} ${gameId}`,
      })
      return true
    },
    /** Games that both like, latest first. */
    matches(player: Player, partnerId: string) {
      refuseStranger(player, partnerId)
      const theirs = new Map(swipesOf(partnerId, player.userId).map((swipe) => [swipe.gameId, swipe]))
      return newestFirst(
        swipesOf(player.userId, partnerId).flatMap((own) => {
          const other = theirs.get(own.gameId)
          if (!other || !isLike(own) || !isLike(other)) return []
          // A match exists from the second like on. If one friend liked at 10:00 and the other at
          // 10:05, it dates from 10:05, which is why the result is sorted again.
          return own.at > other.at ? own : other
        }),
      )
    },
    /** Removes the player's like, so that the game is no match any more. */
    removeMatch(player: Player, partnerId: string, gameId: string) {
      refuseStranger(player, partnerId)
      const own = swipes.get(`${player.userId} ${partnerId} ${gameId}`)
      if (!own) throw notFound('match')
      // The row is kept as a dismissal instead of being deleted, so the game doesn't return to
      // either friend's shared deck.
      swipes.put({ ...own, action: 'DISLIKE' })
    },

    /** For tests: sets why the deck is empty. Without a reason, the games are chosen again. */
    setPool({ userId }: Pick<Player, 'userId'>, lacks?: Pool['lacks']) {
      // With a reason, the stored pool makes deckOf return no games. Removing the pool makes the
      // next deckOf build a new one.
      if (lacks) pools.put({ userId, readyAt: new Date(now()).toISOString(), lacks })
      else pools.remove((pool) => pool.userId === userId)
    },
    forget(player: Player) {
      const { userId } = player
      // Rows of friends who chose with this player go too, since they contain the player's id.
      swipes.remove((swipe) => swipe.userId === userId || swipe.partnerId === userId)
      pools.remove((pool) => pool.userId === userId)
      days.forget(player)
    },
  }
}
