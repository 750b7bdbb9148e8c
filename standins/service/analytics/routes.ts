/*
 * Connects the addresses of the management statistics to the functions that calculate them.
 * Numbers of days from the query are brought into a fixed range first, so the calculations receive
 * a whole number from 1 to 365.
 */
import { route, type Route } from '../http/router.ts'
import type { Service } from '../topics.ts'
import { createOverwolfSnapshots } from './overwolf-snapshots.ts'

const MOST_DAYS = 365

/**
 * Missing, unreadable and zero values all become the usual number, because each of them is falsy
 * after the conversion. "7.9" becomes 7, "-5" becomes 1 and "1000" becomes 365. The lower limit
 * matters to code that takes the last days with slice(-count).
 */
const daysIn = (query: URLSearchParams, name: string, usual = 30) =>
  Math.min(Math.max(Math.trunc(Number(query.get(name))) || usual, 1), MOST_DAYS)

/** Everybody with access to the console can see the statistics. Only admins see the platform's original tables. */
export function analyticsRoutes({ analytics, overwolfStats }: Service): Route[] {
  // Made once for all requests. It holds no figures itself and asks overwolfStats again on each
  // call.
  const snapshots = createOverwolfSnapshots(overwolfStats)
  return [
    route('GET /api/management/analytics', { access: 'console' }, () => ({ engagement: analytics.engagement() })),
    route('GET /api/management/analytics/engagement-headline', { access: 'console' }, () => analytics.headline()),
    route('GET /api/management/analytics/engagement-trends', { access: 'console' }, ({ query }) =>
      analytics.trends(daysIn(query, 'activeUsersDays'), daysIn(query, 'retentionIntervalDays')),
    ),
    route('GET /api/management/analytics/user-growth', { access: 'console' }, ({ query }) =>
      analytics.growth(daysIn(query, 'days')),
    ),
    route('GET /api/management/analytics/feature-usage', { access: 'console' }, ({ query }) =>
      analytics.featureUsage(daysIn(query, 'days')),
    ),
    route('GET /api/management/overwolf-stats/dashboard', { access: 'console' }, ({ query }) =>
      overwolfStats.dashboard(daysIn(query, 'days', 90)),
    ),
    route('GET /api/management/overwolf-stats', { access: 'admin' }, () => snapshots.overview()),
    route('GET /api/management/overwolf-stats/:key', { access: 'admin' }, ({ params, query }) =>
      snapshots.find(params.key, query.get('date')),
    ),
  ]
}
