/*
 * Wraps the staff routes for creators and signup codes in functions that need no state of their
 * own. Each function hands its route, parameters and options to `ask`, then passes the promise to
 * `readResult` or `logged` together with the text for a failure. Functions using `readResult` are
 * for lists and counts that a section displays, and those using `logged` are for changes, whose
 * failures the caller has to catch. The result is spread into the object that `useManagementApi`
 * returns, so a function's name must not occur in the other groups as well.
 */
import type {
  ApplicationStatus,
  Broadcast,
  CreatorMembership,
  MembershipStatus,
  NewSignupCode,
} from '../../../../shared/service/management/creators.ts'
import { ask } from '../../../core/service/ask.ts'
import { LONG_TIMEOUT_MS } from '../../../core/service/http.ts'
import { logged, readResult } from '../../../core/service/quiet.ts'
import { given, pageIn } from './items-page.ts'

export type {
  ApplicationStatus,
  ApplicationToReview,
  CreatorMembership,
  MembershipStatus,
  SignupCode,
} from '../../../../shared/service/management/creators.ts'

/**
 * Samples of the shapes that the functions below pass as `needs`. They show which fields matter
 * here and of what kind they are. The values themselves are placeholders.
 */
const APPLICATION = { applicationId: '', channels: [{ platform: '', url: '' }], largestFollowing: 0 } as const
const MEMBER = { membershipId: '' } as const
const CODE = { codeId: '', code: '' } as const

/**
 * Picks the complete route by action. `as const` keeps both routes literal types instead of plain
 * strings, so `REVIEWS[action]` is still one of two known routes.
 */
const REVIEWS = {
  accept: 'POST /api/management/creators/applications/:applicationId/accept',
  reject: 'POST /api/management/creators/applications/:applicationId/reject',
} as const

export const creatorsApi = {
  // An empty status means "no filter": `given` turns it into undefined. The answer already has its
  // entries in `content`, so it is passed on without `toPage`.
  listCreatorApplications: (status: ApplicationStatus | '', page: number, size: number) =>
    readResult(
      ask(
        'GET /api/management/creators/applications',
        { query: { status: given(status), page, size } },
        { needs: { content: [APPLICATION] } },
      ),
      'Failed to list creator applications:',
    ),
  // An empty note is left out of the body, which is then `{}` and not `{ note: '' }`.
  reviewCreatorApplication: (applicationId: string, action: 'accept' | 'reject', note: string) =>
    logged(
      ask(REVIEWS[action], { applicationId, body: note ? { note } : {} }),
      'Failed to review a creator application:',
    ),
  listCreatorMemberships: (status: MembershipStatus | '', page: number, size: number) =>
    readResult(
      ask(
        'GET /api/management/creators/memberships',
        { query: { status: given(status), page, size } },
        { needs: { content: [MEMBER] } },
      ),
      'Failed to list creators:',
    ),
  // Differs from `addCreator` in the route alone: the body is the same, so mixing up the two would
  // not show in the types.
  inviteCreator: (userId: string) =>
    logged(
      ask('POST /api/management/creators/memberships', { body: { userId } }, { needs: {} }),
      'Failed to invite a creator:',
    ),
  addCreator: (userId: string) =>
    logged(
      ask('POST /api/management/creators/memberships/add', { body: { userId } }, { needs: {} }),
      'Failed to add a creator:',
    ),
  // Sends the number itself as the new value, not a difference to the old one.
  setCreatorTermSignups: (membershipId: string, signupsThisTerm: number) =>
    logged(
      ask('PATCH /api/management/creators/memberships/:membershipId/signups', {
        membershipId,
        body: { signupsThisTerm },
      }),
      'Failed to correct the signups of a creator:',
    ),
  endCreatorMembership: (membershipId: string) =>
    logged(
      ask('POST /api/management/creators/memberships/:membershipId/end', { membershipId, body: {} }),
      'Failed to end a membership:',
    ),
  /** The term's number is sent along, so that a repeated request doesn't renew it twice. */
  renewCreatorTerm: ({ membershipId, termNumber }: Pick<CreatorMembership, 'membershipId' | 'termNumber'>) =>
    logged(
      ask(
        'POST /api/management/creators/memberships/:membershipId/renew',
        { membershipId, body: {} },
        { requestKey: `after ${membershipId} ${termNumber}` },
      ),
      'Failed to renew a term:',
    ),

  getCreatorBroadcastAudience: () =>
    readResult(
      ask('GET /api/management/creators/broadcast/audience', {}, { needs: { creators: 0 } }),
      'Failed to count the creators:',
    ),
  /** Repeated with the same key, it is only sent once. */
  sendCreatorBroadcast: (message: Broadcast, requestKey: string) =>
    logged(
      ask(
        'POST /api/management/creators/broadcast',
        { body: message },
        { requestKey, timeoutMs: LONG_TIMEOUT_MS, needs: { sent: 0 } },
      ),
      'Failed to write to the creators:',
    ),
  // Takes no request key, unlike `sendCreatorBroadcast`, so repeated tests aren't tied to each
  // other. It doesn't ask for the long timeout either.
  sendCreatorBroadcastTest: (message: Broadcast) =>
    logged(
      ask('POST /api/management/creators/broadcast/test', { body: message }, { needs: { sent: 0 } }),
      'Failed to send a test letter:',
    ),

  // The service sends a bare array with all codes, and `pageIn` cuts the page out here. With 23
  // codes, page 1 and size 10 give the codes at 10 to 19 and a total of 3 pages. Changing the page
  // therefore fetches the whole list again. The cut happens inside the promise given to
  // `readResult`, so callers get the same kind of result as from the other lists.
  listSignupCodes: (page: number, size: number) =>
    readResult(
      ask('GET /api/management/signup-codes', {}, { needs: [CODE] }).then((codes) => pageIn(codes, page, size)),
      'Failed to list signup codes:',
    ),
  createSignupCode: (code: NewSignupCode) =>
    logged(ask('POST /api/management/signup-codes', { body: code }, { needs: {} }), 'Failed to create a signup code:'),
  setSignupCodeActive: (codeId: string, active: boolean) =>
    logged(
      ask('PATCH /api/management/signup-codes/:codeId', { codeId, body: { active } }),
      'Failed to change a signup code:',
    ),
}
