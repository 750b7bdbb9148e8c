import { api, authJsonConfig, longTimeoutApi, path, withRequestKey } from '../../../core/service/http.ts'
import type { Page } from '../../../core/service/page.ts'
import type { CreatorChannel } from '../../../domain/creators/creator-channel-links.ts'
import { given } from './items-page.ts'

export type ApplicationStatus = 'PENDING' | 'ACCEPTED' | 'REJECTED'

export interface CreatorApplication {
  readonly applicationId: string
  readonly creatorName: string
  readonly displayName?: string | null
  readonly email?: string | null
  readonly channels: readonly CreatorChannel[]
  readonly largestFollowing: number
  readonly contentDescription: string
  readonly createdAt: string
  readonly status: ApplicationStatus
  readonly reviewNote?: string | null
  readonly reviewedAt?: string | null
}

export type MembershipStatus = 'INVITED' | 'ACTIVE' | 'ENDED'

export interface CreatorMembership {
  readonly membershipId: string
  readonly displayName?: string | null
  readonly status: MembershipStatus
  readonly termNumber: number
  /** Missing before the first term. */
  readonly termStartsAt?: string | null
  readonly termEndsAt?: string | null
  readonly signupCode?: string | null
  readonly signupsThisTerm?: number | null
}

export interface SignupCode {
  readonly codeId: string
  readonly code: string
  /** What the staff calls it. */
  readonly name: string
  readonly attachedUserDisplayName?: string | null
  readonly signupCount: number
  readonly active: boolean
}

export interface NewSignupCode {
  readonly code: string
  readonly name: string
  readonly description?: string | undefined
  readonly attachedUserId?: string | undefined
}

export interface Broadcast {
  readonly subject: string
  readonly markdown: string
}

export interface BroadcastResult {
  readonly sent: number
  readonly recipients: number
  readonly skippedNoEmail: number
  readonly failed: number
}

const CREATORS = '/api/management/creators'
const CODES = '/api/management/signup-codes'

export const creatorsApi = {
  listCreatorApplications: (status: ApplicationStatus | '', page: number, size: number) =>
    api.get<Page<CreatorApplication>>(`${CREATORS}/applications`, {
      ...authJsonConfig(),
      query: { status: given(status), page, size },
    }),
  reviewCreatorApplication: (applicationId: string, action: 'accept' | 'reject', note: string) =>
    api.post(`${CREATORS}${path`/applications/${applicationId}/${action}`}`, note ? { note } : {}, authJsonConfig()),
  listCreatorMemberships: (status: MembershipStatus | '', page: number, size: number) =>
    api.get<Page<CreatorMembership>>(`${CREATORS}/memberships`, {
      ...authJsonConfig(),
      query: { status: given(status), page, size },
    }),
  inviteCreator: (userId: string) =>
    api.post<CreatorMembership>(`${CREATORS}/memberships`, { userId }, authJsonConfig()),
  addCreator: (userId: string) =>
    api.post<CreatorMembership>(`${CREATORS}/memberships/add`, { userId }, authJsonConfig()),
  setCreatorTermSignups: (membershipId: string, signupsThisTerm: number) =>
    api.patch(`${CREATORS}${path`/memberships/${membershipId}/signups`}`, { signupsThisTerm }, authJsonConfig()),
  endCreatorMembership: (membershipId: string) =>
    api.post(`${CREATORS}${path`/memberships/${membershipId}/end`}`, {}, authJsonConfig()),
  /** However often it is asked for, only one term follows the one that is shown. */
  renewCreatorTerm: ({ membershipId, termNumber }: CreatorMembership) =>
    api.post(
      `${CREATORS}${path`/memberships/${membershipId}/renew`}`,
      {},
      withRequestKey(authJsonConfig(), `after ${membershipId} ${termNumber}`),
    ),

  getCreatorBroadcastAudience: async () => {
    const { creators } = await api.get<{ creators: number }>(`${CREATORS}/broadcast/audience`, authJsonConfig())
    return creators
  },
  /** With the same key it goes out only once. */
  sendCreatorBroadcast: (message: Broadcast, key: string) =>
    longTimeoutApi.post<BroadcastResult>(`${CREATORS}/broadcast`, message, withRequestKey(authJsonConfig(), key)),
  sendCreatorBroadcastTest: (message: Broadcast) =>
    api.post<Pick<BroadcastResult, 'sent' | 'skippedNoEmail'>>(`${CREATORS}/broadcast/test`, message, authJsonConfig()),

  listSignupCodes: () => api.get<readonly SignupCode[]>(CODES, authJsonConfig()),
  createSignupCode: (code: NewSignupCode) => api.post<SignupCode>(CODES, code, authJsonConfig()),
  setSignupCodeActive: (codeId: string, active: boolean) =>
    api.patch<SignupCode>(`${CODES}${path`/${codeId}`}`, { active }, authJsonConfig()),
}
