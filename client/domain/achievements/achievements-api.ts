import { ref } from 'vue'
import type { TourPage } from '../../core/navigation/route-meta.ts'
import { api, authJsonConfig, optionalAuthConfig, path } from '../../core/service/http.ts'
import { logged } from '../../core/service/quiet.ts'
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
  /** The code of the achievement that must be earned first. */
  readonly prerequisite?: string | null
}

export interface EarnedAchievement {
  readonly achievementId: string
  readonly achievementCode: string
  readonly title: string
  readonly description: string
  readonly earnedAt: string
  /** Those of a showcase have it in place of `earnedAt`. */
  readonly dateAchieved?: string
  readonly onboarding?: boolean
  /** Its player shows it on their profile, at this place among the others. */
  readonly showcased?: boolean
  readonly sortOrder?: number | null
}

/** Moves whenever the signed-in player has changed what they showcase. */
export const showcaseRevision = ref(0)

const TOUR_GAP_MS = 500
const tourQueue = createSpacedQueue(TOUR_GAP_MS)

export const useAchievementsApi = () => ({
  getAchievement: (userId: string, code: string) =>
    logged(api.get<EarnedAchievement>(path`/api/users/${userId}/achievements/${code}`), 'Error fetching achievement:'),

  getAchievements: (userId: string) =>
    logged(
      api.get<readonly EarnedAchievement[]>(path`/api/users/${userId}/achievements`, optionalAuthConfig()),
      'Error fetching achievements:',
    ),

  getProgress: () => api.get<readonly AchievementProgress[]>('/api/achievements/progress', authJsonConfig()),

  reportTourVisit: (page: TourPage) =>
    tourQueue(() => api.post<void>('/api/achievements/progress/tour', { page }, authJsonConfig())),

  getShowcasedAchievements: (userId: string) =>
    logged(
      api.get<readonly EarnedAchievement[]>(path`/api/users/${userId}/achievements/showcased`, optionalAuthConfig()),
      'Error fetching showcased achievements:',
    ),

  async updateShowcase(userId: string, body: { readonly achievementIds: readonly string[] }) {
    const showcased = await logged(
      api.patch<readonly EarnedAchievement[]>(path`/api/users/${userId}/achievements/showcase`, body, authJsonConfig()),
      'Error updating achievement showcase:',
    )
    showcaseRevision.value++
    return showcased
  },
})
