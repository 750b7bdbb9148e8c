/*
 * Keeps follows and blocks in two tables and works out friends, counts and requests from them on
 * each call. A follow row with a request id is still a request, and most readers go through
 * accepted or open to keep the two apart. The functions that take a viewer check the privacy
 * settings and blocks before they hand out a list.
 */
import type { PlayerSettings } from '../../../shared/service/account.ts'
import type { Store } from '../data/store.ts'
import { forbidden, notFound } from '../http/refusal.ts'
import type { Block, Follow, Player, Viewer } from './records.ts'
import { sampleFollows } from './samples.ts'

export type Follows = ReturnType<typeof createFollows>

interface FollowsOptions {
  store: Store
  now: () => number
  settingsOf: (userId: string) => PlayerSettings | undefined
}

/**
 * Timestamps in ISO form sort as text in the order of time.
 */
const newestFirst = (rows: readonly Follow[]) => rows.toSorted((a, b) => b.since.localeCompare(a.since))

/**
 * Who follows whom, and who has blocked whom. Two who follow each other are friends ("connections"). To read somebody's
 * followers and friends for another player, use the functions that take the viewer.
 */
export function createFollows({ store, now, settingsOf }: FollowsOptions) {
  // The key has a direction, so two friends have two rows, and a request shares its key with the
  // follow that it becomes.
  const follows = store.table<Follow>('follows', (row) => `${row.followerId} ${row.followedId}`, sampleFollows)
  const blocks = store.table<Block>('blocks', (row) => `${row.blockerId} ${row.blockedId}`)
  const timestamp = () => new Date(now()).toISOString()

  const accepted = (test: (row: Follow) => boolean) => newestFirst(follows.filter((row) => !row.requestId && test(row)))
  // Besides dropping accepted rows, flatMap makes the request id certain for the type.
  const open = (test: (row: Follow) => boolean) =>
    newestFirst(follows.filter(test)).flatMap(({ requestId, ...row }) => (requestId ? { ...row, requestId } : []))

  const followersOf = (userId: string) => accepted(({ followedId }) => followedId === userId)
  const followedBy = (userId: string) => accepted(({ followerId }) => followerId === userId)
  /** The player's friends. A friendship begins when the second of the two follows back. */
  const friendsOf = (userId: string) => {
    // Maps each follower to the time of their follow, so that both times of a friendship can be
    // compared.
    const backSince = new Map(followersOf(userId).map(({ followerId, since }) => [followerId, since]))
    const mutual = followedBy(userId).filter(({ followedId }) => backSince.has(followedId))
    return newestFirst(
      mutual.map((row) => {
        const back = backSince.get(row.followedId) ?? ''
        // The later follow counts. If one followed on day 1 and the other on day 3, they are
        // friends since day 3.
        return back > row.since ? { ...row, since: back } : row
      }),
    )
  }

  // Looks up one row for each direction. While a request is open, following is false and the id is
  // set. Without any row, the flags are false and the ids null.
  function state(viewerId: string, otherId: string) {
    const own = follows.get(`${viewerId} ${otherId}`)
    const theirs = follows.get(`${otherId} ${viewerId}`)
    return {
      userId: otherId,
      following: own !== undefined && !own.requestId,
      followedBy: theirs !== undefined && !theirs.requestId,
      outgoingRequestId: own?.requestId ?? null,
      incomingRequestId: theirs?.requestId ?? null,
    }
  }

  function isFriend(oneId: string, otherId: string) {
    const both = state(oneId, otherId)
    return both.following && both.followedBy
  }

  function settingsOfKnown(userId: string) {
    const settings = settingsOf(userId)
    if (!settings) throw notFound('player')
    return settings
  }

  const isBlocked = (oneId: string, otherId: string) =>
    (blocks.get(`${oneId} ${otherId}`) ?? blocks.get(`${otherId} ${oneId}`)) !== undefined

  /** Whether the viewer may see what a private player only shows to followers. */
  const isAdmitted = (viewer: Viewer, userId: string) =>
    !settingsOfKnown(userId).privateAccount || (viewer !== undefined && state(viewer.userId, userId).following)

  /** Whether the player shows the viewer their friends and follow lists. */
  function maySeeLists(viewer: Viewer, userId: string) {
    // Read before the other checks, so an unknown player is reported as not found and not as
    // private.
    const { connectionPrivacy } = settingsOfKnown(userId)
    if (viewer?.userId === userId) return true
    if (viewer && isBlocked(viewer.userId, userId)) return false
    // Friends pass here without the check for private accounts, as a friend is an accepted
    // follower anyway.
    if (connectionPrivacy === 'CONNECTIONS_ONLY') return viewer !== undefined && isFriend(viewer.userId, userId)
    // Any other setting hides the lists from everyone but the owner. For a private player, the
    // viewer must also be an accepted follower.
    return connectionPrivacy === 'VISIBLE_TO_ALL' && isAdmitted(viewer, userId)
  }

  function refuseHiddenList(viewer: Viewer, userId: string) {
    // Closes both follow lists to others even where the privacy setting would open them. The list
    // of friends doesn't depend on it.
    const isKeptToOwner = settingsOfKnown(userId).hideFollowerCount && viewer?.userId !== userId
    if (isKeptToOwner || !maySeeLists(viewer, userId)) throw forbidden('This list is private')
  }

  return {
    state,
    isFriend,
    isFollowing: (viewer: Viewer, userId: string) => viewer !== undefined && state(viewer.userId, userId).following,
    isBlocked,
    // Looks in one direction only, while isBlocked is true whoever did the blocking.
    hasBlocked: (player: Player, userId: string) => blocks.get(`${player.userId} ${userId}`) !== undefined,
    /** All accepted follows, for statistics. */
    forFigures: () => accepted(() => true),
    // Checks no viewer, so callers must decide themselves whether the numbers may be shown.
    counts: (userId: string) => ({ followers: followersOf(userId).length, following: followedBy(userId).length }),
    /** 0 if the viewer may not see this player's friends. */
    friendCountFor: (viewer: Viewer, userId: string) => (maySeeLists(viewer, userId) ? friendsOf(userId).length : 0),
    // Takes the friends of the first player and keeps those who are friends of the second too.
    mutualFriendCount: (oneId: string, otherId: string) =>
      friendsOf(oneId).filter(({ followedId }) => isFriend(followedId, otherId)).length,

    followersFor(viewer: Viewer, userId: string) {
      refuseHiddenList(viewer, userId)
      return followersOf(userId)
    },
    followedFor(viewer: Viewer, userId: string) {
      refuseHiddenList(viewer, userId)
      return followedBy(userId)
    },
    friendsFor(viewer: Viewer, userId: string) {
      if (!maySeeLists(viewer, userId)) throw forbidden('This list is private')
      return friendsOf(userId)
    },

    /** Whether the player follows anybody, or has sent a request. */
    hasAny: (player: Player) => follows.find(({ followerId }) => followerId === player.userId) !== undefined,
    requestsTo: (player: Player) => open(({ followedId }) => followedId === player.userId),
    requestsBy: (player: Player) => open(({ followerId }) => followerId === player.userId),
    /** An open request that the player received (`followedId`) or sent (`followerId`). */
    request(player: Player, requestId: string, side: 'followedId' | 'followerId') {
      const found = follows.find((each) => each.requestId === requestId)
      if (!found) throw notFound('request')
      // The side decides whose request it must be, so a sender can't accept their own.
      if (found[side] !== player.userId) throw forbidden('This request is not yours')
      return { ...found, requestId }
    },
    /** With a request id, the follow only counts once it is accepted. */
    add: (player: Player, userId: string, requestId?: string) =>
      follows.put({ followerId: player.userId, followedId: userId, since: timestamp(), requestId }),
    // Writes the row back without its request id, which turns it into a follow. Its date stays
    // that of the request: sent on day 1 and accepted on day 4, it counts from day 1.
    accept: ({ requestId: _closed, ...follow }: Follow) => follows.put(follow),
    remove(followerId: string, followedId: string) {
      // Removes an open request as well, since that is the same row.
      follows.remove((each) => each.followerId === followerId && each.followedId === followedId)
    },

    blockedBy: (player: Player) => blocks.filter(({ blockerId }) => blockerId === player.userId),
    block(player: Player, userId: string) {
      const between = new Set([player.userId, userId])
      // Drops follows and requests in both directions. Rows with a third player stay, because only
      // one of their ids is in the set.
      follows.remove(({ followerId, followedId }) => between.has(followerId) && between.has(followedId))
      blocks.put({ blockerId: player.userId, blockedId: userId, since: timestamp() })
    },
    unblock(player: Player, userId: string) {
      // Lifts only the player's own block. One from the other side still stands, and the follows
      // that were dropped don't come back.
      blocks.remove(({ blockerId, blockedId }) => blockerId === player.userId && blockedId === userId)
    },
    forget({ userId }: Player) {
      // Both columns are checked, or a deleted player would still count as a follower of others.
      follows.remove(({ followerId, followedId }) => followerId === userId || followedId === userId)
      blocks.remove(({ blockerId, blockedId }) => blockerId === userId || blockedId === userId)
    },
  }
}
