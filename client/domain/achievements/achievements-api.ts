import { ref } from 'vue'
import type { TourPage } from '../../../shared/service/achievements.ts'
import { ask } from '../../core/service/ask.ts'
import { logged } from '../../core/service/quiet.ts'
import { createSpacedQueue } from '../../core/service/spaced-queue.ts'

export type { AchievementProgress, EarnedAchievement } from '../../../shared/service/achievements.ts'

/** Grows whenever the signed-in player changes their showcase, so that pages can watch it. */
export const showcaseRevision = ref(0)

const TOUR_GAP_MS = 500
const tourQueue = createSpacedQueue(TOUR_GAP_MS)

const ACHIEVEMENT = { achievementCode: '' } as const

/** Every call fails with what the service said. */
export const useAchievementsApi = () => ({
  getAchievement: (userId: string, code: string) =>
    logged(
      ask('GET /api/users/:userId/achievements/:code', { userId, code }, { needs: ACHIEVEMENT }),
      'Error fetching achievement:',
    ),

  getAchievements: (userId: string) =>
    logged(
      ask('GET /api/users/:userId/achievements', { userId }, { needs: [{ ...ACHIEVEMENT, achievementId: '' }] }),
      'Error fetching achievements:',
    ),

  getProgress: () =>
    logged(ask('GET /api/achievements/progress', {}, { needs: [{ code: '' }] }), 'Error loading achievement progress:'),

  reportTourVisit: (page: TourPage) =>
    logged(
      tourQueue(() => ask('POST /api/achievements/progress/tour', { body: { page } })),
      'Error reporting tour visit:',
    ),

  getShowcasedAchievements: (userId: string) =>
    logged(
      ask('GET /api/users/:userId/achievements/showcased', { userId }, { needs: [ACHIEVEMENT] }),
      'Error fetching showcased achievements:',
    ),

  async updateShowcase(userId: string, body: { readonly achievementIds: readonly string[] }) {
    await logged(
      ask('PATCH /api/users/:userId/achievements/showcase', { userId, body }),
      'Error updating achievement showcase:',
    )
    showcaseRevision.value++
  },
})
