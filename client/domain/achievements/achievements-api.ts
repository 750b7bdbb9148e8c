import type { TourPage } from '../../core/navigation/route-meta.ts'
import { api, authJsonConfig, failureText, optionalAuthConfig, path } from '../../core/service/http.ts'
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

function logged(label: string) {
  return (error: unknown): never => {
    console.error(label, failureText(error))
    throw error
  }
}

async function listOrNothing(address: string, label: string): Promise<readonly EarnedAchievement[]> {
  try {
    return await api.get(address, optionalAuthConfig())
  } catch (error) {
    console.error(label, failureText(error))
    return []
  }
}

export const useAchievementsApi = () => ({
  getAchievement: (userId: string, code: string) =>
    api
      .get<EarnedAchievement>(path`/api/users/${userId}/achievements/${code}`)
      .catch(logged('Error fetching achievement:')),

  getAchievements: (userId: string) =>
    listOrNothing(path`/api/users/${userId}/achievements`, 'Error fetching achievements:'),

  getProgress: () => api.get<readonly AchievementProgress[]>('/api/achievements/progress', authJsonConfig()),

  reportTourVisit: (page: TourPage) =>
    tourQueue(() => api.post<void>('/api/achievements/progress/tour', { page }, authJsonConfig())),

  getShowcasedAchievements: (userId: string) =>
    listOrNothing(path`/api/users/${userId}/achievements/showcased`, 'Error fetching showcased achievements:'),

  updateShowcase: (userId: string, body: { readonly achievementIds: readonly string[] }) =>
    api
      .patch<readonly EarnedAchievement[]>(path`/api/users/${userId}/achievements/showcase`, body, authJsonConfig())
      .catch(logged('Error updating achievement showcase:')),
})
