import { api, authJsonConfig, httpStatusOf, withRequestKey } from '../../core/service/http.ts'
import type { CreatorChannel } from './creator-channel-links.ts'

/** Where a player stands with the creator program. */
export interface CreatorStatus {
  readonly state: 'NOT_APPLIED' | 'PENDING' | 'REJECTED' | 'INVITED' | 'ACTIVE' | 'ENDED'
  readonly appliedAt?: string | null
  /** After a rejection. */
  readonly reapplyAt?: string | null
  readonly termNumber?: number | null
  readonly termEndsAt?: string | null
}

/** A rejection holds for a while; then it is as if there had been none. */
export const mayApply = ({ state, reapplyAt }: CreatorStatus, now = Date.now()): boolean =>
  state === 'NOT_APPLIED' || (state === 'REJECTED' && !!reapplyAt && Date.parse(reapplyAt) <= now)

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

export const useCreatorsApi = () => ({
  getMyStatus: () => api.get<CreatorStatus>('/api/creators/me', authJsonConfig()),
  /** Sent again with the same key, because its answer was lost, it counts once. */
  apply: (application: CreatorApplication, requestKey: string) =>
    api.post<{ createdAt: string }>(
      '/api/creators/applications',
      application,
      withRequestKey(authJsonConfig(), requestKey),
    ),
  join: () => api.post<CreatorStatus>('/api/creators/join', {}, authJsonConfig()),

  /** Nothing for a player who is no creator. */
  async getMyDashboard(): Promise<CreatorDashboard | undefined> {
    try {
      return await api.get<CreatorDashboard>('/api/creators/me/dashboard', authJsonConfig())
    } catch (error) {
      if (httpStatusOf(error) === 404) return undefined
      throw error
    }
  },
})
