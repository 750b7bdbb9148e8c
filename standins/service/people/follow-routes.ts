/*
 * Serves the routes for follows, requests and friends, all on top of the one follows table. A
 * request is a follow row with a request id, so the connection routes reuse follow, unfollow and
 * removeFollower. Those change the row first or read what they need before it goes, and then tell
 * the other player through notifications. Lists are filtered by what the viewer may see before
 * they are cut into pages.
 */
import { randomUUID } from 'node:crypto'
import { pageOf } from '../http/paging.ts'
import { Refusal, notFound } from '../http/refusal.ts'
import { route, type Route } from '../http/router.ts'
import type { Service } from '../topics.ts'
import { acceptRequest } from './accept-request.ts'
import type { Follow, FollowRequest, Player, Viewer } from './records.ts'

/** Following, requests to follow, and friends ("connections"): two players who follow each other. */
export function followRoutes({ people, follows, clips, notifications, achievements }: Service): Route[] {
  function settingsOfOther(player: Player, userId: string) {
    const settings = people.settingsOf(userId)
    // An unknown player and a block in either direction get the same answer, so the caller can't
    // tell that there is a block.
    if (!settings || follows.isBlocked(player.userId, userId)) throw notFound('player')
    if (userId === player.userId) throw new Refusal(400, 'YOURSELF', 'Nobody follows themselves')
    return settings
  }

  function follow(player: Player, userId: string) {
    const { privateAccount } = settingsOfOther(player, userId)
    const { following, outgoingRequestId } = follows.state(player.userId, userId)
    // Repeating the call keeps the first request id and date, and notifies nobody again.
    if (!following && !outgoingRequestId) {
      // The id is what makes the row a request. Without one, the follow counts at once.
      const requestId = privateAccount ? randomUUID() : undefined
      follows.add(player, userId, requestId)
      if (requestId) announceRequest(player, userId, requestId)
      else announceFollower(player, userId)
      achievements.review(player)
    }
    // Read again after the change, so the answer holds the new follow or request id.
    return follows.state(player.userId, userId)
  }

  function announceRequest(player: Player, userId: string, requestId: string) {
    // The request id goes along so that withdrawRequest can be called with it when the request is
    // accepted, denied or taken back.
    notifications.notify(userId, {
      type: 'CONNECTION_REQUEST',
      notice: 'followRequest',
      actorId: player.userId,
      metadata: { requestId },
      oncePerDay: userId,
    })
  }

  function announceFollower(player: Player, userId: string) {
    // Must run after the follow is stored. If the other player followed first, the two are friends
    // by now, and the notice says so.
    const friends = follows.isFriend(player.userId, userId)
    notifications.notify(userId, {
      type: friends ? 'CONNECTION_ACCEPTED' : 'NEW_FOLLOWER',
      notice: friends ? 'followedBack' : 'newFollower',
      actorId: player.userId,
      oncePerDay: userId,
    })
  }

  function unfollow(player: Player, userId: string) {
    // Both facts are read before the removal. Afterwards the state would show no request and no
    // friendship.
    const { outgoingRequestId: requestId } = follows.state(player.userId, userId)
    const wereFriends = follows.isFriend(player.userId, userId)
    follows.remove(player.userId, userId)
    // An open request is no follow yet, so the two cases exclude each other. Ending a one-sided
    // follow sends no signal.
    if (requestId) {
      notifications.withdrawRequest(requestId)
      notifications.signal(userId, 'CONNECTION_REQUEST_CANCELED', { requestId, otherUserId: player.userId })
    } else if (wereFriends) notifications.signal(userId, 'CONNECTION_REMOVED', { otherUserId: player.userId })
    return follows.state(player.userId, userId)
  }

  /** Ends a follow, or denies the request for one. */
  function removeFollower(player: Player, userId: string) {
    const { incomingRequestId: requestId } = follows.state(player.userId, userId)
    // The ids are the other way round than in unfollow: here the other player is the follower.
    follows.remove(userId, player.userId)
    // Ending an accepted follow stops here, and the former follower gets no signal.
    if (!requestId) return
    notifications.withdrawRequest(requestId)
    // The reason tells a denial from a request that its sender took back, which has the same
    // signal type.
    const metadata = { requestId, reason: 'denied', otherUserId: player.userId }
    notifications.signal(userId, 'CONNECTION_REQUEST_CANCELED', metadata)
  }

  function friendsPage(viewer: Viewer, ownerId: string, query: URLSearchParams) {
    const search = (query.get('search') ?? '').toLowerCase()
    // Being allowed to see the list is not enough: friends whom the viewer may not see are left
    // out one by one. The order is newest first unless a sort below replaces it.
    const friends = follows
      .friendsFor(viewer, ownerId)
      .filter(({ followedId }) => people.maySee(viewer, followedId))
      .map(({ followedId, since }) => ({ ...people.ownerCard(followedId), since }))
      .filter(({ displayName }) => displayName.toLowerCase().includes(search))
    // Sorting in place is fine, because map and filter have made a new array.
    if (query.get('sort') === 'NAME') friends.sort((a, b) => a.displayName.localeCompare(b.displayName))
    if (query.get('sort') === 'MOST_SHARED_WITH') {
      // Counted between the owner of the list and each friend, whoever is looking.
      const shares = (userId: string) => clips.countShared(ownerId, userId)
      friends.sort((a, b) => shares(b.userId) - shares(a.userId))
    }
    // The two ids are sorted, so a friendship has the same id from both sides: owner b with friend
    // a gives a~b, and so does owner a with friend b.
    return pageOf(friends, query, ({ since, ...card }) => ({
      ...card,
      connectionId: [ownerId, card.userId].toSorted().join('~'),
      bio: people.bioFor(viewer, card.userId),
      mutualConnectionCount: follows.mutualFriendCount(ownerId, card.userId),
      connectedAt: since,
    }))
  }

  // Serves both directions: the user id is the sender for incoming requests and the receiver for
  // outgoing ones.
  const requestView = (player: Player, userId: string, { requestId, since }: FollowRequest) => ({
    requestId,
    ...people.ownerCard(userId),
    bio: people.bioFor(player, userId),
    createdAt: since,
    mutualConnectionCount: follows.mutualFriendCount(player.userId, userId),
    connectionCount: null,
  })

  /** A page of the player's followers, or of those whom the player follows. */
  function listPage(
    viewer: Viewer,
    rows: readonly Follow[],
    side: 'followerId' | 'followedId',
    query: URLSearchParams,
  ) {
    const search = (query.get('search') ?? '').toLowerCase()
    // The side names the column with the players to list. The other column holds the owner in
    // every row. A missing search is an empty text, which each name includes.
    const found = rows.filter(
      (row) =>
        people.maySee(viewer, row[side]) && people.ownerCard(row[side]).displayName.toLowerCase().includes(search),
    )
    return pageOf(found, query, (row) => ({ ...people.ownerCard(row[side]), followedAt: row.since }))
  }

  const batch = (player: Player, query: URLSearchParams) => {
    // Empty parts are dropped, so "a,,b" asks for two players. Ids after the first hundred are
    // ignored without an error.
    const ids = (query.get('userIds') ?? '').split(',').filter(Boolean).slice(0, 100)
    return Object.fromEntries(ids.map((id) => [id, follows.state(player.userId, id)]))
  }

  // Shared by the two routes that call follow, so neither is a way to looser rules.
  const following = { access: 'player', perMinute: 60, act: 'follow' } as const
  return [
    route('GET /api/follows/status', { access: 'player' }, ({ player, query }) => batch(player, query)),
    route('GET /api/follows/status/:userId', { access: 'player' }, ({ player, params }) =>
      follows.state(player.userId, params.userId),
    ),
    route('GET /api/follows/users/:userId/followers', { access: 'visitor' }, ({ params, player, query }) =>
      listPage(player, follows.followersFor(player, params.userId), 'followerId', query),
    ),
    route('GET /api/follows/users/:userId/following', { access: 'visitor' }, ({ params, player, query }) =>
      listPage(player, follows.followedFor(player, params.userId), 'followedId', query),
    ),
    route('DELETE /api/follows/followers/:userId', { access: 'player' }, ({ player, params }) =>
      removeFollower(player, params.userId),
    ),
    route('POST /api/follows/:userId', following, ({ player, params }) => follow(player, params.userId)),
    route('DELETE /api/follows/:userId', { access: 'player' }, ({ player, params }) => unfollow(player, params.userId)),

    route('GET /api/connections', { access: 'player' }, ({ player, query }) =>
      friendsPage(player, player.userId, query),
    ),
    route('GET /api/connections/requests/incoming/count', { access: 'player' }, ({ player }) => ({
      count: follows.requestsTo(player).length,
    })),
    route('GET /api/connections/requests/incoming', { access: 'player' }, ({ player, query }) =>
      pageOf(follows.requestsTo(player), query, (row) => requestView(player, row.followerId, row)),
    ),
    route('GET /api/connections/requests/outgoing', { access: 'player' }, ({ player, query }) =>
      pageOf(follows.requestsBy(player), query, (row) => requestView(player, row.followedId, row)),
    ),
    route('POST /api/connections/requests/:requestId/accept', { access: 'player' }, ({ player, params }) => {
      // Only the receiver may accept: request throws for an unknown id and for somebody else's
      // request.
      acceptRequest({ follows, notifications }, player, follows.request(player, params.requestId, 'followedId'))
    }),
    route('POST /api/connections/requests/:requestId/deny', { access: 'player' }, ({ player, params }) => {
      // Denying is the same as removing a follower whose row is still a request.
      removeFollower(player, follows.request(player, params.requestId, 'followedId').followerId)
    }),
    route('DELETE /api/connections/requests/:requestId', { access: 'player' }, ({ player, params }) => {
      // Here the player must be the sender, hence the other side.
      unfollow(player, follows.request(player, params.requestId, 'followerId').followedId)
    }),
    route('POST /api/connections/requests/:userId', following, ({ player, params }) => {
      // Takes a user id, unlike the routes for accepting and denying. The braces drop the state
      // that follow returns.
      follow(player, params.userId)
    }),
    route('GET /api/connections/status', { access: 'player' }, ({ player, query }) => batch(player, query)),
    route('GET /api/connections/status/:userId', { access: 'player' }, ({ player, params }) =>
      follows.state(player.userId, params.userId),
    ),
    route('GET /api/connections/users/:userId', { access: 'visitor' }, ({ player, params, query }) =>
      friendsPage(player, params.userId, query),
    ),
    route('DELETE /api/connections/:userId', { access: 'player' }, ({ player, params }) => {
      // Removes only the player's own follow. The other one's stays, so a friend becomes a
      // follower.
      unfollow(player, params.userId)
    }),
  ]
}
