import { onScopeDispose } from 'vue'
import { useWhileVisible } from '../../../core/screen/while-visible.ts'
import { settled, type NothingToShow } from '../../../core/service/quiet.ts'
import { useRead, type Read } from '../../../core/service/use-read.ts'
import type { Activity } from '../../../domain/activities/activity.ts'
import { onStreamEvent } from '../../../domain/notifications/index.ts'
import { textOf } from '../../../domain/notifications/metadata.ts'
import { activityAt } from '../shared/activity-at.ts'

/**
 * Notifications about the player's own membership, or about the members of an activity that the player hosts or waits
 * for.
 */
const CHANGES = [
  'ACTIVITY_ROSTER_CHANGED',
  'ACTIVITY_APPLICATION_ACCEPTED',
  'ACTIVITY_APPLICATION_DECLINED',
  'ACTIVITY_MEMBER_REMOVED',
  'ACTIVITY_ARCHIVED',
  'ACTIVITY_QUEUE_PROMOTED',
  'ACTIVITY_QUEUE_DECLINED',
]

/** How often all others, who get no notifications, load the activity again. */
const FOLLOW_MS = 15_000

export type ActivityDetail = Read<Activity, NothingToShow>

/** The activity at an address. It is loaded again when a notification concerns it. */
export function useActivityDetail(idOrSlug: string): ActivityDetail {
  const readActivity = activityAt(idOrSlug)
  const detail = useRead(() => settled(readActivity()))
  const stops = CHANGES.map((type) =>
    onStreamEvent(type, (metadata) => {
      if (detail.data && detail.data.id === textOf(metadata, 'activityId')) void detail.refresh()
    }),
  )
  onScopeDispose(() => stops.forEach((stop) => stop()))
  useWhileVisible(() => detail.data && detail.refresh(), FOLLOW_MS)
  return detail
}
