import { ask } from '../../core/service/ask.ts'
import { logged } from '../../core/service/quiet.ts'
import { PERSON } from '../../core/service/record-needs.ts'

export type { FollowEntry, FollowStatus } from '../../../shared/service/people.ts'

const STATUS = { userId: '' } as const
const PEOPLE = { content: [PERSON] } as const

const listQuery = (page = 0, size = 20, search = '') => ({ page, size, search: search || undefined })
type Place = Parameters<typeof listQuery>

/** Every call fails with what the service said. Changes say so in the log, too, reads where their answer shows. */
export const useFollowApi = () => ({
  follow: (userId: string) =>
    logged(ask('POST /api/follows/:userId', { userId }, { needs: STATUS }), 'Failed to follow a player:'),
  /** Takes an open request back, too. */
  unfollow: (userId: string) =>
    logged(ask('DELETE /api/follows/:userId', { userId }, { needs: STATUS }), 'Failed to unfollow a player:'),
  removeFollower: (userId: string) =>
    logged(ask('DELETE /api/follows/followers/:userId', { userId }), 'Failed to remove a follower:'),
  getStatus: (userId: string) => ask('GET /api/follows/status/:userId', { userId }, { needs: STATUS }),
  getStatusBatch: (userIds: readonly string[]) =>
    ask('GET /api/follows/status', { query: { userIds: userIds.join(',') } }, { needs: {} }),
  getFollowers: (userId: string, ...place: Place) =>
    ask('GET /api/follows/users/:userId/followers', { userId, query: listQuery(...place) }, { needs: PEOPLE }),
  getFollowing: (userId: string, ...place: Place) =>
    ask('GET /api/follows/users/:userId/following', { userId, query: listQuery(...place) }, { needs: PEOPLE }),
})
