/*
 * Sends the requests for the service's own statistics. Each method gives `ask` the query, a time
 * limit suited to that calculation and the fields that its answer needs, then passes the call to
 * `readResult` with its own failure text. The dashboard's parts use these methods separately, so
 * one slow answer doesn't hold up the others, except where `useDashboard` waits on purpose.
 */
import { ask } from '../../../core/service/ask.ts'
import { readResult } from '../../../core/service/quiet.ts'

export type {
  ActiveUsersDay,
  AdminAnalytics,
  CohortsFigure,
  EngagementHeadline,
  EngagementTrends,
  FeatureUse,
  UserGrowth,
} from '../../../../shared/service/management/analytics.ts'

/** The longest times for these requests. Statistics are only calculated when they are requested. */
const [MINUTE_MS, TRENDS_MS, HEADLINE_MS, USAGE_MS] = [60_000, 130_000, 310_000, 75_000]

/**
 * Also used for the retention figures of the platform's dashboard. It doesn't name `percent`, so
 * readers such as `compare` fall back to null.
 */
export const RETENTION = { nothingOr: { cohortsFrom: '', cohortsTo: '' } } as const
const HEADLINE = {
  configured: false,
  activeUsers: { nothingOr: { asOf: '', dau: {}, wau: {}, mau: {} } },
  d1: RETENTION,
  d7: RETENTION,
  d14: RETENTION,
  d30: RETENTION,
} as const

export const analyticsApi = {
  getAdminAnalytics: () =>
    readResult(
      ask('GET /api/management/analytics', {}, { timeoutMs: MINUTE_MS, needs: { engagement: {} } }),
      'Failed to fetch admin analytics:',
    ),
  // Has the longest limit here, 310 seconds. `useDashboard` only starts it once the trends are no
  // longer loading.
  getEngagementHeadline: () =>
    readResult(
      ask('GET /api/management/analytics/engagement-headline', {}, { timeoutMs: HEADLINE_MS, needs: HEADLINE }),
      'Failed to fetch engagement headline:',
    ),
  // Both series come in one answer, so changing either period requests both again.
  getEngagementTrends: (activeUsersDays: number, retentionIntervalDays: number) =>
    readResult(
      ask(
        'GET /api/management/analytics/engagement-trends',
        { query: { activeUsersDays, retentionIntervalDays } },
        {
          timeoutMs: TRENDS_MS,
          needs: { configured: false, activeUsers: [{ date: '' }], retention: [{ cohortDate: '' }] },
        },
      ),
      'Failed to fetch engagement trends:',
    ),
  // Requested again for each newly chosen period; `days` ends up in the address as '?days=30'.
  getUserGrowth: (days: number) =>
    readResult(
      ask(
        'GET /api/management/analytics/user-growth',
        { query: { days } },
        { timeoutMs: MINUTE_MS, needs: { points: [{ date: '' }], providers: [{ provider: '' }] } },
      ),
      'Failed to fetch user growth:',
    ),
  // `signedIn` and `guests` are lists of numbers, not totals; `featureGroups` adds up the former.
  getFeatureUsage: (days: number) =>
    readResult(
      ask(
        'GET /api/management/analytics/feature-usage',
        { query: { days } },
        {
          timeoutMs: USAGE_MS,
          needs: { configured: false, dates: [''], features: [{ feature: '', signedIn: [0], guests: [0] }] },
        },
      ),
      'Failed to fetch feature usage:',
    ),
}
