import type { Metrics, PipelineRun } from '../../../shared/service/management/metrics.ts'
import { chance } from '../data/sample-random.ts'
import type { Sent } from '../http/router.ts'

const HOUR_MS = 3_600_000

/**
 * Regular jobs of a service with many machines, with their intervals in hours. This service doesn't have any, so it
 * makes up their state.
 */
const EVERY: Readonly<Record<string, number>> = {
  'game-popularity': 24,
  'news-digest': 8,
  'price-history': 1,
  'shop-deals': 1,
  'trending-games': 1,
  'trending-hashtags': 1,
  'player-taste': 6,
  'feed-ranking': 1,
  'expired-uploads': 1,
  'expired-renders': 24,
  'storage-totals': 6,
  'account-purge': 24,
  'achievement-rarity': 24,
  'weekly-update-mail': 168,
  'creator-terms': 24,
  'live-streams': 1,
  'article-index': 12,
  'site-map': 24,
}
/** How many hours late these jobs are. */
const LATE: Readonly<Record<string, number>> = { 'game-popularity': 24, 'news-digest': 1 }

const time = (at: number) => new Date(at).toISOString()

export function samplePipelines(now: number): Sent<NonNullable<Metrics['pipelines']>> {
  const runs = Object.entries(EVERY).map(([name, hours]): Sent<PipelineRun> => {
    const late = LATE[name]
    const lastRun = now - (late ? hours + late : hours * chance(name)) * HOUR_MS
    return {
      name,
      state: late ? 'WARN' : 'OK',
      lastRunAt: time(lastRun),
      nextDueAt: time(lastRun + hours * HOUR_MS),
    }
  })
  return { overdue: Object.keys(LATE).length, total: runs.length, runs }
}
