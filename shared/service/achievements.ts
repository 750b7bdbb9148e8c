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

/** What counts for the tour of Kestova. */
export type TourPage = 'FEED' | 'CONTENT' | 'COMMUNITY'

/** What a player has done on one computer. Counts are totals; what has not changed since the last report may be left out. */
interface DeviceReport {
  readonly deviceId: string
  readonly clips?: number
  readonly snips?: number
  readonly styledRenders?: number
  readonly styleSaved?: boolean
  readonly vodExported?: boolean
  /** Was done long ago: nobody is told of what it earns. */
  readonly backfill: boolean
}

export interface AchievementCalls {
  'GET /api/achievements/progress': { answer: readonly AchievementProgress[] }
  'POST /api/achievements/progress': { body: DeviceReport }
  'POST /api/achievements/progress/tour': { body: { readonly page: TourPage } }
  'GET /api/users/:userId/achievements': { answer: readonly EarnedAchievement[] }
  'GET /api/users/:userId/achievements/:code': { answer: EarnedAchievement }
  'GET /api/users/:userId/achievements/showcased': { answer: readonly EarnedAchievement[] }
  'PATCH /api/users/:userId/achievements/showcase': {
    body: { readonly achievementIds: readonly string[] }
  }
}
