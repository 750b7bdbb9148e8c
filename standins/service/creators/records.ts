import type { CreatorChannel } from '../../../shared/service/creators.ts'

export interface SignupCode {
  codeId: string
  code: string
  /** The name that staff have given to the code. */
  name: string
  description?: string | undefined
  /** Null for a code that we give out ourselves. */
  userId: string | null
  /** Whether signups with this code are counted. */
  active: boolean
  requestKey?: string | undefined
}

/** A newcomer, and the code that they used. */
export interface Signup {
  userId: string
  code: string
  at: string
}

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
  /** The key of the request that last changed it, to recognise a repeated one. */
  requestKey?: string | undefined
}

export interface CreatorTerm {
  /** Counted from 1. */
  number: number
  startsAt: string
  endsAt: string
  /** The number that staff have added to the counted signups. It may be negative. */
  correction: number
}

export interface CreatorMembership {
  membershipId: string
  userId: string
  status: 'INVITED' | 'ACTIVE' | 'ENDED'
  /** The current or last term; null before the first. */
  term: CreatorTerm | null
  createdAt: string
  /** The key of the request that last changed it, to recognise a repeated one. */
  requestKey?: string | undefined
}

/** A mail to all creators. */
export interface Broadcast {
  broadcastId: string
  requestKey: string
  subject: string
  sentAt: string
  result: { sent: number; recipients: number; skippedNoEmail: number; failed: number }
}
