import { api, authJsonConfig, path } from '../../core/service/http.ts'
import type { Page } from '../../core/service/page.ts'
import type { FollowStatus } from '../follows/index.ts'
import type { Person } from '../people/person.ts'

/** A player who waits to be let in, or who has yet to let this player in. */
export interface ConnectionRequest extends Person {
  readonly requestId: string
  readonly bio: string | null
  readonly createdAt: string
  readonly mutualConnectionCount: number
  /** Null while the other one has yet to answer. */
  readonly connectionCount: number | null
}

/** A friend: two players who follow each other. */
export interface Connection extends Person {
  readonly connectionId: string
  readonly bio: string | null
  readonly mutualConnectionCount: number
  readonly connectedAt: string
}

export type ConnectionSort = 'RECENT' | 'NAME' | 'MOST_SHARED_WITH'

const ROOT = '/api/connections'
const REQUESTS = `${ROOT}/requests`

const requestsOf =
  (side: 'incoming' | 'outgoing') =>
  (page = 0, size = 20) =>
    api.get<Page<ConnectionRequest>>(`${REQUESTS}/${side}`, { ...authJsonConfig(), query: { page, size } })

export const useConnectionsApi = () => ({
  sendRequest: (userId: string) => api.post<void>(REQUESTS + path`/${userId}`, undefined, authJsonConfig()),
  acceptRequest: (requestId: string) =>
    api.post<void>(REQUESTS + path`/${requestId}/accept`, undefined, authJsonConfig()),
  denyRequest: (requestId: string) => api.post<void>(REQUESTS + path`/${requestId}/deny`, undefined, authJsonConfig()),
  cancelRequest: (requestId: string) => api.delete<void>(REQUESTS + path`/${requestId}`, authJsonConfig()),
  getIncomingRequests: requestsOf('incoming'),
  getOutgoingRequests: requestsOf('outgoing'),
  async getIncomingRequestCount() {
    const { count } = await api.get<{ count: number }>(`${REQUESTS}/incoming/count`, authJsonConfig())
    return count
  },

  getConnections: (page = 0, size = 20, search = '', sort: ConnectionSort = 'RECENT') =>
    api.get<Page<Connection>>(ROOT, {
      ...authJsonConfig(),
      query: { page, size, sort, search: search || undefined },
    }),
  getUserConnections: (userId: string, page = 0, size = 20) =>
    api.get<Page<Connection>>(ROOT + path`/users/${userId}`, { ...authJsonConfig(), query: { page, size } }),
  removeConnection: (userId: string) => api.delete<void>(ROOT + path`/${userId}`, authJsonConfig()),
  getConnectionStatus: (userId: string) => api.get<FollowStatus>(ROOT + path`/status/${userId}`, authJsonConfig()),
  getConnectionStatusBatch: (userIds: readonly string[]) =>
    api.get<Record<string, FollowStatus>>(`${ROOT}/status`, {
      ...authJsonConfig(),
      query: { userIds: userIds.join(',') },
    }),
})
