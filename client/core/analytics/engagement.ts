import type { EngagedEntity, EngagementEvent } from '../../../shared/service/config.ts'
import { ask } from '../service/ask.ts'
import { createBatchQueue } from '../service/batch-queue.ts'
import { onSessionEnd } from '../session/teardown.ts'

export type { EngagedEntity } from '../../../shared/service/config.ts'

const TAB_KEY = 'kestova_analytics_session_id'

const queue = createBatchQueue<EngagementEvent>({
  name: 'Analytics',
  send: (events, options) => ask('POST /api/analytics/events/batch', { body: { events } }, options),
})
// Otherwise these events would count for whoever signs in next.
onSessionEnd('engagement events', queue.clear)

let tabId: string | undefined

/** The same for as long as this tab lives, also where it may store nothing. */
export function getAnalyticsSessionId(): string {
  try {
    tabId = sessionStorage.getItem(TAB_KEY) ?? tabId ?? crypto.randomUUID()
    sessionStorage.setItem(TAB_KEY, tabId)
  } catch {
    tabId ??= crypto.randomUUID()
  }
  return tabId
}

const track = (eventType: EngagementEvent['eventType']) => (entityId: string, entityType: EngagedEntity) =>
  queue.add({ entityId, entityType, eventType, sessionId: getAnalyticsSessionId() })

const trackTime =
  (eventType: EngagementEvent['eventType']) => (entityId: string, entityType: EngagedEntity, milliseconds: number) => {
    const valueMs = Math.max(0, Math.round(milliseconds))
    queue.add({ entityId, entityType, eventType, sessionId: getAnalyticsSessionId(), valueMs })
  }

/** Reports what players open, watch and read, so that the service can choose what to show them. Guests are included. */
export const useAnalyticsTracking = () => ({
  trackImpression: track('IMPRESSION'),
  trackClick: track('CLICK'),
  trackVote: track('VOTE'),
  trackDetailView: track('DETAIL_VIEW'),
  trackDetailDwell: trackTime('DETAIL_DWELL_MS'),
  trackWatchTime: trackTime('WATCH_MS'),
  flushEvents: queue.flush,
})
