import type { CreatorChannel } from '../../../shared/service/creators.ts'

export interface SignupCode {
  codeId: string
  code: string
  /** What staff call it. */
  name: string
  description?: string | undefined
  /** Nobody's, where we hand out a code ourselves. */
  userId: string | null
  /** Only then does it count who came by it. */
  active: boolean
  requestKey?: string | undefined
}

/** Who came by which code. */
export interface Signup {
  userId: string
  code: string
  at: string
}

/** What a player asks to be taken into the creator program with. */
export interface CreatorApplication {
  applicationId: string
  userId: string
  creatorName: string
  channels: readonly CreatorChannel[]
  largestFollowing: number
  contentDescription: string
  createdAt: string
  status: 'PENDING' | 'ACCEPTED' | 'REJECTED'
  reviewNote?: string | undefined
  reviewedAt?: string | undefined
  /** Of the request that changed it last. */
  requestKey?: string | undefined
}

export interface CreatorTerm {
  /** From 1. */
  number: number
  startsAt: string
  endsAt: string
  /** What staff added to the signups that were counted, or took off them. */
  correction: number
}

export interface CreatorMembership {
  membershipId: string
  userId: string
  status: 'INVITED' | 'ACTIVE' | 'ENDED'
  /** The current or the last one; nothing before the first. */
  term: CreatorTerm | null
  createdAt: string
  /** Of the request that changed it last. */
  requestKey?: string | undefined
}

/** A letter that went to all creators. */
export interface Broadcast {
  broadcastId: string
  requestKey: string
  subject: string
  sentAt: string
  result: { sent: number; recipients: number; skippedNoEmail: number; failed: number }
}
