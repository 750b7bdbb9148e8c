import type { Page, PageQuery } from '../pages.ts'
import type { Person } from '../people.ts'

/** An account whose birth date says that its player is younger than 13. */
export interface UnderageAccount {
  readonly userId: string
  readonly displayName: string
  /** Whole years; below 0 while nobody knows. */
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

export interface StaffPeopleCalls {
  /** The filter is a whole name. */
  'GET /api/users': { query: PageQuery & { 'displayNameFilter.equals'?: string }; answer: Page<Person> }
  'PATCH /api/management/users/:userId/verified': { query: { verified: boolean } }
  'PATCH /api/management/users/:userId/developer': { query: { developer: boolean } }
  'POST /api/management/users/:userId/game-jam-winner': object
  'DELETE /api/management/users/:userId': object
  'GET /api/management/users/under-13': { answer: UnderThirteenPurge }
  /** Deletes no others than these. */
  'DELETE /api/management/users/under-13': {
    body: { reviewedUserIds: readonly string[] }
    answer: UnderThirteenPurge
  }
}
