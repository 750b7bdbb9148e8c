import { api, authJsonConfig, httpStatusOf } from '../../core/service/http.ts'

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
  getMyStatus: () => api.get('/api/creators/me', authJsonConfig()),
  apply: (application: Readonly<Record<string, unknown>>) =>
    api.post('/api/creators/applications', application, authJsonConfig()),
  join: () => api.post('/api/creators/join', {}, authJsonConfig()),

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
