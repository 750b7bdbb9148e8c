import { api, authJsonConfig, optionalAuthConfig, path } from '../../core/service/http.ts'
import type { Page } from '../../core/service/page.ts'
import type { Person } from '../people/person.ts'

/** How the signed-in player and another one stand to each other. */
export interface FollowStatus {
  userId: string
  following: boolean
  followedBy: boolean
  /** Set while the other one has yet to let this player in. */
  outgoingRequestId: string | null
  incomingRequestId: string | null
}

export interface FollowEntry extends Person {
  readonly followedAt: string
}

const listOf =
  (kind: 'followers' | 'following') =>
  (userId: string, page = 0, size = 20, search = '') =>
    api.get<Page<FollowEntry>>(path`/api/follows/users/${userId}/${kind}`, {
      ...optionalAuthConfig(),
      query: { page, size, search: search || undefined },
    })

export const useFollowApi = () => ({
  follow: (userId: string) => api.post<FollowStatus>(path`/api/follows/${userId}`, undefined, authJsonConfig()),
  /** Takes an open request back, too. */
  unfollow: (userId: string) => api.delete<FollowStatus>(path`/api/follows/${userId}`, authJsonConfig()),
  removeFollower: (userId: string) => api.delete<void>(path`/api/follows/followers/${userId}`, authJsonConfig()),
  getStatus: (userId: string) => api.get<FollowStatus>(path`/api/follows/status/${userId}`, authJsonConfig()),
  getStatusBatch: (userIds: readonly string[]) =>
    api.get<Record<string, FollowStatus>>('/api/follows/status', {
      ...authJsonConfig(),
      query: { userIds: userIds.join(',') },
    }),
  getFollowers: listOf('followers'),
  getFollowing: listOf('following'),
})
