/*
 * Maps friend requests and friendships to service routes and holds no state of its own. Changes
 * run through unlessMade or untilGone and then logged, while reads go straight to ask with a
 * sample of the fields their answer needs. The connection store awaits its changes before it
 * touches its count or the follow states, so a failed change has to reject.
 */
import type { ConnectionSort } from '../../../shared/service/people.ts'
import { ask } from '../../core/service/ask.ts'
import { logged, unlessMade, untilGone } from '../../core/service/quiet.ts'
import { PERSON } from '../../core/service/record-needs.ts'

export type { Connection, ConnectionRequest, ConnectionSort } from '../../../shared/service/people.ts'

const FRIENDS = { content: [PERSON] } as const
/**
 * Accept, deny and cancel take the requestId of an entry, not the id of the person, so a list
 * without it would be of no use.
 */
const REQUESTS = { content: [{ ...PERSON, requestId: '' }] } as const

/** Every call fails with what the service said. Changes say so in the log, too, reads where their answer shows. */
export const useConnectionsApi = () => ({
  // Takes the id of the player who is asked, since there is no request yet to name.
  sendRequest: (userId: string) =>
    logged(
      unlessMade(() => ask('POST /api/connections/requests/:userId', { userId })),
      'Failed to send a follow request:',
    ),
  acceptRequest: (requestId: string) =>
    logged(
      unlessMade(() => ask('POST /api/connections/requests/:requestId/accept', { requestId }), { refusal: 404 }),
      'Failed to accept a follow request:',
    ),
  denyRequest: (requestId: string) =>
    logged(
      unlessMade(() => ask('POST /api/connections/requests/:requestId/deny', { requestId }), { refusal: 404 }),
      'Failed to deny a follow request:',
    ),
  cancelRequest: (requestId: string) =>
    logged(
      unlessMade(() => ask('DELETE /api/connections/requests/:requestId', { requestId }), { refusal: 404 }),
      'Failed to cancel a follow request:',
    ),
  getIncomingRequests: (page = 0, size = 20) =>
    ask('GET /api/connections/requests/incoming', { query: { page, size } }, { needs: REQUESTS }),
  getOutgoingRequests: (page = 0, size = 20) =>
    ask('GET /api/connections/requests/outgoing', { query: { page, size } }, { needs: REQUESTS }),
  // Unwraps the number, because the connection store puts the result into its count as it is.
  async getIncomingRequestCount() {
    const { count } = await ask('GET /api/connections/requests/incoming/count', {}, { needs: { count: 0 } })
    return count
  },

  getConnections: (page = 0, size = 20, search = '', sort: ConnectionSort = 'RECENT') =>
    ask('GET /api/connections', { query: { page, size, sort, search: search || undefined } }, { needs: FRIENDS }),
  getUserConnections: (userId: string, page = 0, size = 20) =>
    ask('GET /api/connections/users/:userId', { userId, query: { page, size } }, { needs: FRIENDS }),
  removeConnection: (userId: string) =>
    logged(
      untilGone(() => ask('DELETE /api/connections/:userId', { userId })),
      'Failed to remove connection:',
    ),
  getConnectionStatus: (userId: string) =>
    ask('GET /api/connections/status/:userId', { userId }, { needs: { userId: '' } }),
  // The ids travel as one value: u1 and u2 become "u1,u2".
  getConnectionStatusBatch: (userIds: readonly string[]) =>
    ask('GET /api/connections/status', { query: { userIds: userIds.join(',') } }, { needs: {} }),
})
