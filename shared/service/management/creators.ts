/*
 * Types the calls by which staff handle creators, from application through membership to letters
 * and signup codes. Each key of the call table joins a method to a path, and its value gives the
 * query, body and answer. Ids tie the calls together: lists and creating calls answer with the id
 * that later calls put in their path. These are types alone, so they check no answer at run time.
 */
import type { CreatorApplication } from '../creators.ts'
import type { Page, PageQuery } from '../pages.ts'

export type ApplicationStatus = 'PENDING' | 'ACCEPTED' | 'REJECTED'

/** With who sent it, and what was decided. */
export interface ApplicationToReview extends CreatorApplication {
  readonly applicationId: string
  readonly displayName?: string | null
  readonly email?: string | null
  readonly createdAt: string
  /**
   * Accept and reject declare no answer, so a new status has to be read from the list.
   */
  readonly status: ApplicationStatus
  readonly reviewNote?: string | null
  /**
   * Typed apart from `status`, so the compiler won't take it as set once that is "ACCEPTED".
   */
  readonly reviewedAt?: string | null
}

export type MembershipStatus = 'INVITED' | 'ACTIVE' | 'ENDED'

export interface CreatorMembership {
  readonly membershipId: string
  readonly displayName?: string | null
  readonly status: MembershipStatus
  /** From 1. */
  readonly termNumber: number
  /** Missing before the first term. */
  readonly termStartsAt?: string | null
  readonly termEndsAt?: string | null
  readonly signupCode?: string | null
  /**
   * May be missing or null here, but the call that sets it takes only a number, so it can't be
   * cleared that way.
   */
  readonly signupsThisTerm?: number | null
}

export interface SignupCode {
  /**
   * This, not `code`, goes into the path that switches a code on or off.
   */
  readonly codeId: string
  readonly code: string
  /** What staff call it. */
  readonly name: string
  readonly attachedUserDisplayName?: string | null
  readonly signupCount: number
  readonly active: boolean
}

export interface NewSignupCode {
  readonly code: string
  readonly name: string
  readonly description?: string | undefined
  /**
   * Goes in as an id, but `SignupCode` gives back only a display name.
   */
  readonly attachedUserId?: string | undefined
}

/** A letter to all creators. */
export interface Broadcast {
  readonly subject: string
  readonly markdown: string
}

interface BroadcastResult {
  readonly sent: number
  readonly recipients: number
  readonly skippedNoEmail: number
  readonly failed: number
}

/**
 * Kept apart from the `Verdict` in games.ts, whose note the player reads. With the note optional,
 * `{}` is a valid body.
 */
interface Verdict {
  /** For staff alone. */
  readonly note?: string
}

export interface StaffCreatorCalls {
  'GET /api/management/creators/applications': {
    query: PageQuery & { status?: ApplicationStatus | undefined }
    answer: Page<ApplicationToReview>
  }
  'POST /api/management/creators/applications/:applicationId/accept': { body: Verdict }
  'POST /api/management/creators/applications/:applicationId/reject': { body: Verdict }

  'GET /api/management/creators/memberships': {
    query: PageQuery & { status?: MembershipStatus | undefined }
    answer: Page<CreatorMembership>
  }
  /** Invites the player, who has yet to say yes. */
  'POST /api/management/creators/memberships': { body: { userId: string }; answer: CreatorMembership }
  'POST /api/management/creators/memberships/add': { body: { userId: string }; answer: CreatorMembership }
  'PATCH /api/management/creators/memberships/:membershipId/signups': { body: { signupsThisTerm: number } }
  'POST /api/management/creators/memberships/:membershipId/end': { body: Record<string, never> }
  'POST /api/management/creators/memberships/:membershipId/renew': { body: Record<string, never> }

  'GET /api/management/creators/broadcast/audience': { answer: { readonly creators: number } }
  'POST /api/management/creators/broadcast': { body: Broadcast; answer: BroadcastResult }
  /** Goes to whoever sends it. */
  'POST /api/management/creators/broadcast/test': {
    body: Broadcast
    /**
     * Without `recipients` and `failed`, this can't stand in for a full `BroadcastResult`.
     */
    answer: Pick<BroadcastResult, 'sent' | 'skippedNoEmail'>
  }

  /** All of them. */
  'GET /api/management/signup-codes': { answer: readonly SignupCode[] }
  'POST /api/management/signup-codes': { body: NewSignupCode; answer: SignupCode }
  'PATCH /api/management/signup-codes/:codeId': { body: { active: boolean } }
}
