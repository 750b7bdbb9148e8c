import { idOf } from '../people/samples.ts'
import type { EarnedAchievement } from './records.ts'

const HOUR_MS = 3_600_000

export const sampleAchievements = (now: number): EarnedAchievement[] => [
  {
    userId: idOf('mirelle'),
    code: 'FRIEND_OF_A_FRIEND',
    earnedAt: new Date(now - 28 * HOUR_MS).toISOString(),
    showcased: true,
  },
]
