/*
 * Keeps who follows whom, and derives followers, friends and follow requests from that one table.
 * A row points from follower to followed; while it carries a `requestId` it is an open request,
 * and accepting it strips that id. The `/api/follows` and `/api/connections` routes share the same
 * helpers, so both change the same rows. Writes go to the store first, and then the other player
 * is told: `notify` for news such as a new follower or an accepted request, `signal` for requests
 * and friendships that end.
 */
import { randomUUID } from 'node:crypto'
import type { Follow, Player } from '../data/records.ts'
import { Refusal, forbidden, notFound } from '../http/refusal.ts'
import { route, type Route } from '../http/router.ts'
import type { Service } from '../service.ts'
import { pageOf } from '../views.ts'

/**
 * The presence of `requestId` is the only mark of an open request, so code that settles one must
 * remove the field.
 */
const isOpen = ({ requestId }: Follow) => requestId !== undefined
/**
 * `since` holds ISO strings in UTC, which sort by time when compared as text. `toSorted` leaves
 * the given array alone.
 */
const newestFirst = (rows: Follow[]) => rows.toSorted((a, b) => b.since.localeCompare(a.since))

/** Following, and what comes of it: two who follow each other are friends ("connections"). */
export function followRoutes({ store, views, notifier, achievements, now }: Service): Route[] {
  // Finds the player to be followed. A blocked pair gets the same answer as an unknown id, so the
  // reply doesn't give the block away.
  function other(player: Player, userId: string) {
    const found = store.players.get(userId)
    if (!found || views.isBlocked(player.userId, userId)) throw notFound('player')
    if (userId === player.userId) throw new Refusal(400, 'YOURSELF', 'Nobody follows themselves')
    return found
  }

  // Following twice is harmless: if a row exists, open or settled, nothing is written or announced
  // and the caller just gets the current state.
  function follow(player: Player, userId: string) {
    const target = other(player, userId)
    if (!store.follows.get(`${player.userId} ${userId}`)) {
      // A private account gets a request to answer; for others the id stays undefined and the
      // follow counts at once.
      const requestId = target.settings.privateAccount ? randomUUID() : undefined
      store.follows.put({
        followerId: player.userId,
        followedId: userId,
        since: new Date(now()).toISOString(),
        requestId,
      })
      // Runs after the row is stored, because `announceFollower` asks whether the two are now
      // friends, and that depends on the new row.
      if (requestId) announceRequest(player, userId, requestId)
      else announceFollower(player, userId)
      achievements.review(player.userId)
    }
    return views.followState(player.userId, userId)
  }

  function announceRequest(player: Player, userId: string, requestId: string) {
    const summary = 'asks to follow you'
    const title = `${player.displayName} ${summary}`
    notifier.notify(userId, {
      type: 'CONNECTION_REQUEST',
      title,
      actorId: player.userId,
      metadata: { requestId, summary },
    })
  }

  function announceFollower(player: Player, userId: string) {
    // True here means that the other player was following already, so this follow completes the
    // pair and is announced as such.
    const friends = views.isFriend(player.userId, userId)
    const summary = friends ? 'followed you back. You’re friends now' : 'started following you'
    const type = friends ? 'CONNECTION_ACCEPTED' : 'NEW_FOLLOWER'
    notifier.notify(userId, {
      type,
      title: `${player.displayName} ${summary}`,
      actorId: player.userId,
      metadata: { summary },
    })
  }

  // Also withdraws an open request, as that is the same kind of row. Only the player's own
  // direction goes; if the other one follows back, that row stays.
  function unfollow(player: Player, userId: string) {
    const row = store.follows.get(`${player.userId} ${userId}`)
    // Must be read before the removal, since the friendship ends with the row.
    const wereFriends = views.isFriend(player.userId, userId)
    // Compares by identity with the row just fetched. With no such row, `row` is undefined and
    // nothing matches.
    store.follows.remove((each) => each === row)
    // A withdrawn request and a lost friendship are signalled differently; the end of a one-sided
    // follow is not signalled at all.
    if (row?.requestId) {
      notifier.signal(userId, 'CONNECTION_REQUEST_CANCELED', { requestId: row.requestId, otherUserId: player.userId })
    } else if (wereFriends) notifier.signal(userId, 'CONNECTION_REMOVED', { otherUserId: player.userId })
    return views.followState(player.userId, userId)
  }

  /** An open request that the player got, or made. */
  function request(requestId: string, player: Player, side: 'followedId' | 'followerId') {
    // An unknown id is not found, while a real request seen from the wrong side is forbidden.
    // `side` names the column that must hold the player: `followedId` to answer a request,
    // `followerId` to withdraw one.
    const found = store.follows.find((each) => each.requestId === requestId)
    if (!found) throw notFound('request')
    if (found[side] !== player.userId) throw forbidden('This request is not yours')
    return found
  }

  // Goes through all players and asks about both friendships for each, and the lists call it once
  // per row, so its cost grows with players times rows.
  function mutualCount(oneId: string, otherId: string) {
    return store.players.filter(({ userId }) => views.isFriend(userId, oneId) && views.isFriend(userId, otherId)).length
  }

  function friend(player: Player, userId: string, connectedAt: string) {
    // Sorting the two ids gives the pair one name from either side: `b` looking at `a` and `a`
    // looking at `b` both get `a~b`.
    return {
      connectionId: [player.userId, userId].toSorted().join('~'),
      ...views.personById(userId),
      bio: store.players.get(userId)?.bio ?? '',
      mutualConnectionCount: mutualCount(player.userId, userId),
      connectedAt,
    }
  }

  // `player` is the one whose friends are listed, who need not be the one asking. Mutual and share
  // counts are worked out for that person too.
  function friendsPage(player: Player, query: URLSearchParams) {
    const search = (query.get('search') ?? '').toLowerCase()
    // Starts from the player's own follows, so `connectedAt` is when this player followed, not
    // when the other did. An empty search matches every name.
    const friends = newestFirst(store.follows.filter(({ followerId }) => followerId === player.userId))
      .filter(({ followedId }) => views.isFriend(player.userId, followedId))
      .map(({ followedId, since }) => friend(player, followedId, since))
      .filter(({ displayName = '' }) => displayName.toLowerCase().includes(search))
    if (query.get('sort') === 'NAME') friends.sort((a, b) => (a.displayName ?? '').localeCompare(b.displayName ?? ''))
    if (query.get('sort') === 'MOST_SHARED_WITH') {
      // Counts the clips that the player shared and this friend owns. The sort is stable, so
      // friends with equal counts stay newest first.
      const shares = (id?: string) =>
        store.clips.filter(({ sharedBy, ownerId }) => sharedBy === player.userId && ownerId === id).length
      friends.sort((a, b) => shares(b.userId) - shares(a.userId))
    }
    return pageOf(friends, query, (each) => each)
  }

  function requestsPage(player: Player, query: URLSearchParams, side: 'followedId' | 'followerId') {
    // One column holds the player, the other the person to show: incoming requests match on
    // `followedId` and show the follower, outgoing ones the reverse.
    const otherSide = side === 'followedId' ? 'followerId' : 'followedId'
    const rows = newestFirst(store.follows.filter((each) => isOpen(each) && each[side] === player.userId))
    return pageOf(rows, query, (row) => ({
      requestId: row.requestId,
      ...views.personById(row[otherSide]),
      bio: store.players.get(row[otherSide])?.bio ?? '',
      createdAt: row.since,
      mutualConnectionCount: mutualCount(player.userId, row[otherSide]),
      connectionCount: null,
    }))
  }

  // With `followedId` as the side this lists the followers of `userId`, with `followerId` those
  // whom `userId` follows.
  function listPage(
    userId: string,
    viewer: Player | undefined,
    query: URLSearchParams,
    side: 'followedId' | 'followerId',
  ) {
    const owner = store.players.get(userId)
    if (!owner) throw notFound('player')
    // Either setting hides both lists from everybody but the owner. A visitor without an account
    // has no `userId` to match and is refused as well.
    const isHidden = owner.settings.hideFollowerCount || owner.settings.privateAccount
    if (isHidden && viewer?.userId !== userId) throw forbidden('This list is private')
    const otherSide = side === 'followedId' ? 'followerId' : 'followedId'
    const search = (query.get('search') ?? '').toLowerCase()
    // Open requests don't count as followers. A row whose player is no longer in the store gives
    // undefined here and drops out, even with an empty search.
    const rows = newestFirst(store.follows.filter((each) => !isOpen(each) && each[side] === userId)).filter((each) =>
      store.players.get(each[otherSide])?.displayName.toLowerCase().includes(search),
    )
    return pageOf(rows, query, (row) => ({ ...views.personById(row[otherSide]), followedAt: row.since }))
  }

  const batch = (player: Player, query: URLSearchParams) => {
    // Empty parts are dropped before the cut to 100: `a,,b` asks about two players, and a missing
    // parameter gives an empty object.
    const ids = (query.get('userIds') ?? '').split(',').filter(Boolean).slice(0, 100)
    return Object.fromEntries(ids.map((id) => [id, views.followState(player.userId, id)]))
  }

  return [
    route('GET /api/follows/status', { access: 'player' }, ({ player, query }) => batch(player, query)),
    route('GET /api/follows/status/:userId', { access: 'player' }, ({ player, params }) =>
      views.followState(player.userId, params.userId),
    ),
    route('GET /api/follows/users/:userId/followers', { access: 'visitor' }, ({ params, player, query }) =>
      listPage(params.userId, player, query, 'followedId'),
    ),
    route('GET /api/follows/users/:userId/following', { access: 'visitor' }, ({ params, player, query }) =>
      listPage(params.userId, player, query, 'followerId'),
    ),
    route('DELETE /api/follows/followers/:userId', { access: 'player' }, ({ player, params }) => {
      // The reverse of unfollowing: here the player is the followed one, and the row that goes
      // belongs to the other person.
      store.follows.remove((each) => each.followerId === params.userId && each.followedId === player.userId)
    }),
    route('POST /api/follows/:userId', { access: 'player', perMinute: 60 }, ({ player, params }) =>
      follow(player, params.userId),
    ),
    route('DELETE /api/follows/:userId', { access: 'player' }, ({ player, params }) => unfollow(player, params.userId)),

    route('GET /api/connections', { access: 'player' }, ({ player, query }) => friendsPage(player, query)),
    route('GET /api/connections/requests/incoming/count', { access: 'player' }, ({ player }) => ({
      count: store.follows.filter((each) => isOpen(each) && each.followedId === player.userId).length,
    })),
    route('GET /api/connections/requests/incoming', { access: 'player' }, ({ player, query }) =>
      requestsPage(player, query, 'followedId'),
    ),
    route('GET /api/connections/requests/outgoing', { access: 'player' }, ({ player, query }) =>
      requestsPage(player, query, 'followerId'),
    ),
    route('POST /api/connections/requests/:requestId/accept', { access: 'player' }, ({ player, params }) => {
      // Storing the row without its `requestId` turns the request into a follow. `since` is kept,
      // so the follow dates from the request and not from its acceptance.
      const { requestId: _closed, ...row } = request(params.requestId, player, 'followedId')
      store.follows.put(row)
      const summary = 'accepted your request'
      const title = `${player.displayName} ${summary}`
      notifier.notify(row.followerId, {
        type: 'CONNECTION_ACCEPTED',
        title,
        actorId: player.userId,
        metadata: { summary },
      })
    }),
    route(
      'POST /api/connections/requests/:requestId/deny',
      { access: 'player' },
      ({ player, params: { requestId } }) => {
        const row = request(requestId, player, 'followedId')
        store.follows.remove((each) => each === row)
        // The asker gets the same signal as for a withdrawn request; `reason` tells the two apart.
        const metadata = { requestId, reason: 'denied', otherUserId: player.userId }
        notifier.signal(row.followerId, 'CONNECTION_REQUEST_CANCELED', metadata)
      },
    ),
    route('DELETE /api/connections/requests/:requestId', { access: 'player' }, ({ player, params }) => {
      // Looking the request up from the follower's side lets only the one who asked withdraw it.
      // `unfollow` then removes the row and signals the other player.
      unfollow(player, request(params.requestId, player, 'followerId').followedId)
    }),
    route('POST /api/connections/requests/:userId', { access: 'player' }, ({ player, params }) => {
      follow(player, params.userId)
    }),
    route('GET /api/connections/status', { access: 'player' }, ({ player, query }) => batch(player, query)),
    route('GET /api/connections/status/:userId', { access: 'player' }, ({ player, params }) =>
      views.followState(player.userId, params.userId),
    ),
    route('GET /api/connections/users/:userId', { access: 'visitor' }, ({ player, params, query }) => {
      const owner = store.players.get(params.userId)
      if (!owner) throw notFound('player')
      const { connectionPrivacy } = owner.settings
      const isFriend = player !== undefined && views.isFriend(player.userId, owner.userId)
      // Any setting other than these two leaves the list to its owner, whom the next line lets
      // through whatever the setting is.
      const mayLook = connectionPrivacy === 'VISIBLE_TO_ALL' || (connectionPrivacy === 'CONNECTIONS_ONLY' && isFriend)
      if (!mayLook && player?.userId !== owner.userId) throw forbidden('This list is private')
      return friendsPage(owner, query)
    }),
    route('DELETE /api/connections/:userId', { access: 'player' }, ({ player, params }) => {
      unfollow(player, params.userId)
    }),
  ]
}
