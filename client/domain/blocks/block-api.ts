import { ask } from '../../core/service/ask.ts'
import { logged, unlessMade, untilGone } from '../../core/service/quiet.ts'
import { PERSON } from '../../core/service/record-needs.ts'

export type { BlockedUser } from '../../../shared/service/people.ts'

/** Every call fails with what the service said. Changes say so in the log, too, reads where their answer shows. */
export const useBlockApi = () => ({
  block: (userId: string) =>
    logged(
      unlessMade(() => ask('POST /api/users/:userId/block', { userId })),
      'Failed to block a player:',
    ),
  unblock: (userId: string) =>
    logged(
      untilGone(() => ask('DELETE /api/users/:userId/block', { userId })),
      'Failed to unblock a player:',
    ),
  listBlocked: () => ask('GET /api/users/me/blocked', {}, { needs: [PERSON] }),
})
