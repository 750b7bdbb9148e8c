/** Money in US dollars. */
export interface AdminAnalytics {
  readonly engagement: {
    readonly totalRegisteredUsers: number
    readonly totalPayingUsers: number
    readonly monthlyRecurringRevenue: number
    readonly subscriptionRevenue: number
    readonly adRevenue: number | null
  }
}

interface WeeklyFigure {
  readonly value: number
  readonly weeklyChangePercent: number | null
}

/** How many of those who signed up in these days came back. */
export interface CohortsFigure {
  readonly percent: number
  readonly cohortsFrom: string
  readonly cohortsTo: string
  readonly cohortUsers: number
}
interface RetentionFigure extends CohortsFigure {
  readonly weeklyChangePoints?: number | null
}

export interface EngagementHeadline {
  readonly configured: boolean
  readonly activeUsers: {
    /** The last full day. */
    readonly asOf: string
    readonly dau: WeeklyFigure
    readonly wau: WeeklyFigure
    readonly mau: WeeklyFigure
  } | null
  readonly d1: RetentionFigure | null
  readonly d7: RetentionFigure | null
  readonly d14: RetentionFigure | null
  readonly d30: RetentionFigure | null
}

export interface ActiveUsersDay {
  readonly date: string
  readonly dau: number
  readonly wau: number
  readonly mau: number
}

export interface EngagementTrends {
  readonly configured: boolean
  readonly activeUsers: readonly ActiveUsersDay[]
  readonly retention: readonly { readonly cohortDate: string; readonly retentionPercent: number }[]
}

export interface UserGrowth {
  readonly points: readonly { readonly date: string; readonly totalUsers: number; readonly newUsers: number }[]
  readonly providers: readonly { readonly provider: string; readonly signups: number }[]
}

export interface FeatureUse {
  readonly feature: string
  /** A count for each day. */
  readonly signedIn: readonly number[]
  readonly guests: readonly number[]
  /** Guests were only asked to sign in, and that is what was counted. */
  readonly guestMeasure?: 'SIGN_IN_PROMPTS' | null
}

interface FeatureUsage {
  readonly configured: boolean
  readonly dates: readonly string[]
  readonly features: readonly FeatureUse[]
}

/** Figures are counted when they are asked for, which can take minutes. */
export interface AnalyticsCalls {
  'GET /api/management/analytics': { answer: AdminAnalytics }
  'GET /api/management/analytics/engagement-headline': { answer: EngagementHeadline }
  'GET /api/management/analytics/engagement-trends': {
    query: { activeUsersDays: number; retentionIntervalDays: number }
    answer: EngagementTrends
  }
  'GET /api/management/analytics/user-growth': { query: { days: number }; answer: UserGrowth }
  'GET /api/management/analytics/feature-usage': { query: { days: number }; answer: FeatureUsage }
}
