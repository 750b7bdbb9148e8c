/*
 * Maps following and its lists to service routes, without keeping anything. Following and
 * unfollowing resolve to a full status, which the follow store caches as it comes; removing a
 * follower yields none, so the store settles that state itself.
 */
import { ask } from '../../core/service/ask.ts'
import { logged, untilGone, unlessMade } from '../../core/service/quiet.ts'
import { PERSON } from '../../core/service/record-needs.ts'

export type { FollowEntry, FollowStatus } from '../../../shared/service/people.ts'

const STATUS = { userId: '' } as const
const PEOPLE = { content: [PERSON] } as const

/**
 * A blank search becomes undefined. The list calls pass their trailing arguments on to here, so
 * getFollowers(id, 2) asks for page 2 with 20 entries and no search.
 */
const listQuery = (page = 0, size = 20, search = '') => ({ page, size, search: search || undefined })
type Place = Parameters<typeof listQuery>

const getStatus = (userId: string) => ask('GET /api/follows/status/:userId', { userId }, { needs: STATUS })

/** Every call fails with what the service said. Changes say so in the log, too, reads where their answer shows. */
export const useFollowApi = () => ({
  follow: (userId: string) =>
    logged(
      unlessMade(() => ask('POST /api/follows/:userId', { userId }, { needs: STATUS }), {
        // Reads the status anew, so that this way, too, the caller gets a FollowStatus to cache.
        answer: () => getStatus(userId),
      }),
      'Failed to follow a player:',
    ),
  /** Takes an open request back, too. */
  unfollow: (userId: string) =>
    logged(
      unlessMade(() => ask('DELETE /api/follows/:userId', { userId }, { needs: STATUS }), {
        refusal: 404,
        answer: () => getStatus(userId),
      }),
      'Failed to unfollow a player:',
    ),
  removeFollower: (userId: string) =>
    logged(
      untilGone(() => ask('DELETE /api/follows/followers/:userId', { userId })),
      'Failed to remove a follower:',
    ),
  getStatus,
  // Sends the whole list in one call; the store's refreshAll cuts its ids into groups of 100
  // beforehand.
  getStatusBatch: (userIds: readonly string[]) =>
    ask('GET /api/follows/status', { query: { userIds: userIds.join(',') } }, { needs: {} }),
  getFollowers: (userId: string, ...place: Place) =>
    ask('GET /api/follows/users/:userId/followers', { userId, query: listQuery(...place) }, { needs: PEOPLE }),
  getFollowing: (userId: string, ...place: Place) =>
    ask('GET /api/follows/users/:userId/following', { userId, query: listQuery(...place) }, { needs: PEOPLE }),
})
