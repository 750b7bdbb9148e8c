import { api, authJsonConfig, path } from '../../../core/service/http.ts'
import { logged } from '../../../core/service/quiet.ts'
import { DELETION_MS } from './patience.ts'

/** An account whose birth date says that its player is younger than 13. */
export interface UnderageAccount {
  readonly userId: string
  readonly displayName: string
  /** Whole years. */
  readonly age: number
  readonly birthDate?: string | null
  readonly status: 'PENDING' | 'DELETED' | 'FAILED' | 'SKIPPED' | 'NOT_ELIGIBLE'
  readonly error?: string | null
}

/** Before the purge what would go, afterwards what became of each account. */
export interface UnderThirteenPurge {
  readonly dryRun: boolean
  readonly matched: number
  readonly accounts: readonly UnderageAccount[]
  readonly deleted?: number
  readonly failed?: number
  /** Appeared after the preview. */
  readonly skipped?: number
  /** Reviewed, but no longer younger than 13. */
  readonly notEligible?: number
}

export const usersApi = {
  setUserVerified: (userId: string, verified: boolean) =>
    logged(
      api.patch(path`/api/management/users/${userId}/verified`, undefined, {
        ...authJsonConfig(),
        query: { verified },
      }),
      'Failed to update user verified status:',
    ),
  setUserDeveloper: (userId: string, developer: boolean) =>
    logged(
      api.patch(path`/api/management/users/${userId}/developer`, undefined, {
        ...authJsonConfig(),
        query: { developer },
      }),
      'Failed to update user developer status:',
    ),
  addGameJamWinner: (userId: string) =>
    logged(
      api.post(path`/api/management/users/${userId}/game-jam-winner`, undefined, authJsonConfig()),
      'Failed to add game jam winner via management API:',
    ),
  deleteUserAndAccount: (userId: string) =>
    logged(
      api.delete(path`/api/management/users/${userId}`, { ...authJsonConfig(), timeoutMs: DELETION_MS }),
      'Failed to delete user account via management API:',
    ),
  previewUnderThirteenPurge: () =>
    api.get<UnderThirteenPurge>('/api/management/users/under-13', { ...authJsonConfig(), timeoutMs: DELETION_MS }),
  purgeUnderThirteenAccounts: async (reviewedUserIds: readonly string[]) => {
    const { data } = await api.request<UnderThirteenPurge>({
      ...authJsonConfig(),
      method: 'DELETE',
      path: '/api/management/users/under-13',
      body: { reviewedUserIds },
      timeoutMs: DELETION_MS,
    })
    return data
  },
}
