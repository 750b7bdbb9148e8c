/*
 * Wraps the staff routes for finding players, changing their marks and deleting accounts. Requests
 * go through `ask`; all but the preview of the purge use `logged` and so reject on failure. The
 * purge takes two steps: the preview returns the accounts concerned, and the ids that were
 * reviewed are then sent with the deletion.
 */
import { ask } from '../../../core/service/ask.ts'
import { logged, readResult } from '../../../core/service/quiet.ts'
import { PERSON } from '../../../core/service/record-needs.ts'
import { DELETION_MS } from './patience.ts'

export type { UnderageAccount, UnderThirteenPurge } from '../../../../shared/service/management/people.ts'

/**
 * Shared by the preview and the purge, which both answer with a list of accounts.
 */
const PURGE = { accounts: [{ userId: '' }] } as const

export const usersApi = {
  /** Finds players by their complete name. */
  findUsers: (name: string, size: number) =>
    logged(
      ask(
        'GET /api/users',
        { query: { page: 0, size, 'displayNameFilter.equals': name } },
        { needs: { content: [PERSON] } },
      ),
      'Failed to find users:',
    ),
  // The new state travels in the query and there is no body. False is sent like true, so the same
  // call also takes the mark away.
  setUserVerified: (userId: string, verified: boolean) =>
    logged(
      ask('PATCH /api/management/users/:userId/verified', { userId, query: { verified } }),
      'Failed to update user verified status:',
    ),
  setUserDeveloper: (userId: string, developer: boolean) =>
    logged(
      ask('PATCH /api/management/users/:userId/developer', { userId, query: { developer } }),
      'Failed to update user developer status:',
    ),
  addGameJamWinner: (userId: string) =>
    logged(
      ask('POST /api/management/users/:userId/game-jam-winner', { userId }),
      'Failed to add game jam winner via management API:',
    ),
  // Waits up to `DELETION_MS`, which is 310 seconds. With a shorter limit the call could fail here
  // while the service is still deleting.
  deleteUserAndAccount: (userId: string) =>
    logged(
      ask('DELETE /api/management/users/:userId', { userId }, { timeoutMs: DELETION_MS }),
      'Failed to delete user account via management API:',
    ),
  // Deletes nothing, as it is a GET, but gets the same long time limit as the deletion.
  previewUnderThirteenPurge: () =>
    readResult(
      ask('GET /api/management/users/under-13', {}, { timeoutMs: DELETION_MS, needs: PURGE }),
      'Failed to preview the under-13 purge:',
    ),
  // Uses the route of the preview with DELETE. The ids tell the service which accounts somebody
  // has looked at, so they should come from the preview that was shown, not from a newer one.
  purgeUnderThirteenAccounts: (reviewedUserIds: readonly string[]) =>
    logged(
      ask(
        'DELETE /api/management/users/under-13',
        { body: { reviewedUserIds } },
        { timeoutMs: DELETION_MS, needs: PURGE },
      ),
      'Failed to purge under-13 accounts:',
    ),
}
