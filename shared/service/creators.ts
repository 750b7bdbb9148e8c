export type ChannelPlatform = 'TWITCH' | 'YOUTUBE' | 'INSTAGRAM' | 'TIKTOK'

export interface CreatorChannel {
  readonly platform: ChannelPlatform
  readonly url: string
}

/** Where a player stands with the creator program. */
export interface CreatorStatus {
  readonly state: 'NOT_APPLIED' | 'PENDING' | 'REJECTED' | 'INVITED' | 'ACTIVE' | 'ENDED'
  readonly appliedAt?: string | null
  /** After a rejection. */
  readonly reapplyAt?: string | null
  readonly termNumber?: number | null
  readonly termEndsAt?: string | null
}

export interface CreatorApplication {
  readonly creatorName: string
  readonly channels: readonly CreatorChannel[]
  readonly largestFollowing: number
  readonly contentDescription: string
}

/** How a member of the creator program does in the current term. */
export interface CreatorDashboard {
  readonly termNumber: number
  readonly termStartsAt: string
  readonly termEndsAt: string
  /** From 1. */
  readonly termDay: number
  readonly termLengthDays: number
  readonly daysLeft: number
  readonly profileViewsThisTerm: number
  readonly profileViewsThisWeek: number
  readonly signupsThisTerm: number
  readonly signupsThisWeek: number
  readonly code?: string | null
  readonly brandingKitUrl?: string | null
}

export interface CreatorCalls {
  'GET /api/creators/me': { answer: CreatorStatus }
  'POST /api/creators/applications': { body: CreatorApplication; answer: { createdAt: string } }
  'POST /api/creators/join': { body: Record<string, never> }
  /** Only creators have one. */
  'GET /api/creators/me/dashboard': { answer: CreatorDashboard | undefined }
}
