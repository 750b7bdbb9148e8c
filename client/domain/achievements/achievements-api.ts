import type { TourPage } from '../../core/navigation/route-meta.ts'
import { api, authJsonConfig, optionalAuthConfig, path } from '../../core/service/http.ts'
import { logged, quietly } from '../../core/service/quiet.ts'
import { createSpacedQueue } from '../../core/service/spaced-queue.ts'

/** How far the signed-in player has come with one achievement. */
export interface AchievementProgress {
  readonly code: string
  /** The service's own words, for achievements that this client doesn't know yet. */
  readonly title: string
  readonly description: string
  /** One of the first steps that new players are shown. */
  readonly onboarding: boolean
  readonly earnedAt?: string | null
  readonly current: number
  readonly target: number
  /** The page on which it is earned. */
  readonly linkRoute?: string | null
}

export interface EarnedAchievement {
  readonly achievementId: string
  readonly achievementCode: string
  readonly title: string
  readonly description: string
  readonly earnedAt: string
}

const TOUR_GAP_MS = 500
const tourQueue = createSpacedQueue(TOUR_GAP_MS)

const listOrNothing = (address: string, failure: string): Promise<readonly EarnedAchievement[]> =>
  quietly(api.get<readonly EarnedAchievement[]>(address, optionalAuthConfig()), failure, () => [])

export const useAchievementsApi = () => ({
  getAchievement: (userId: string, code: string) =>
    logged(api.get<EarnedAchievement>(path`/api/users/${userId}/achievements/${code}`), 'Error fetching achievement:'),

  getAchievements: (userId: string) =>
    listOrNothing(path`/api/users/${userId}/achievements`, 'Error fetching achievements:'),

  getProgress: () => api.get<readonly AchievementProgress[]>('/api/achievements/progress', authJsonConfig()),

  reportTourVisit: (page: TourPage) =>
    tourQueue(() => api.post<void>('/api/achievements/progress/tour', { page }, authJsonConfig())),

  getShowcasedAchievements: (userId: string) =>
    listOrNothing(path`/api/users/${userId}/achievements/showcased`, 'Error fetching showcased achievements:'),

  updateShowcase: (userId: string, body: { readonly achievementIds: readonly string[] }) =>
    logged(
      api.patch<readonly EarnedAchievement[]>(path`/api/users/${userId}/achievements/showcase`, body, authJsonConfig()),
      'Error updating achievement showcase:',
    ),
})
