/*
 * Turns an activity into the properties of an analytics event and sends it under a fixed name.
 * `counted` and `countedByRole` take the name first and return the function that screens call with
 * the activity. Nothing here checks whether an action went through, so callers have to wait for
 * its success.
 */
import { captureEvent } from '../../core/analytics/analytics.ts'
import type { Activity } from './activity.ts'
import type { ActivityPreset } from './activity-feed.ts'

/**
 * Hosting outweighs any membership status. Every status but `JOINED`, or none at all, counts as a
 * visitor.
 */
const roleOf = ({ viewerIsHost, viewerStatus }: Activity) =>
  viewerIsHost ? 'host' : viewerStatus === 'JOINED' ? 'member' : 'visitor'

/**
 * `discord_required` is left out when the activity has no join instruction type, so that unknown
 * differs from false. Without a game, the id is undefined and the source null.
 */
const propertiesOf = ({ id, game, privacy, desiredMemberCount, timed, joinInstructionType }: Activity) => ({
  activity_id: id,
  game_id: game?.gameId,
  game_source: game?.source ?? null,
  privacy,
  capacity: desiredMemberCount,
  timed,
  ...(joinInstructionType && { discord_required: joinInstructionType === 'DISCORD' }),
})

const counted = (name: string) => (activity: Activity) => captureEvent(name, propertiesOf(activity))
const countedByRole = (name: string) => (activity: Activity) =>
  captureEvent(name, { ...propertiesOf(activity), viewer_role: roleOf(activity) })

/** What players do with activities, counted where it succeeds. */
export const activityEvents = {
  createOpened: () => captureEvent('activity_create_opened'),
  filterChanged: (filter: ActivityPreset) => captureEvent('activity_filter_changed', { filter }),
  created: counted('activity_created'),
  viewed: countedByRole('activity_viewed'),
  joinClicked: countedByRole('activity_join_clicked'),
  joined: counted('activity_joined'),
  applyStarted: (activity: Activity) =>
    captureEvent('activity_apply_started', {
      ...propertiesOf(activity),
      has_questions: activity.questions.length > 0,
    }),
  applicationSubmitted: (activity: Activity, questionCount: number) =>
    captureEvent('activity_application_submitted', { ...propertiesOf(activity), question_count: questionCount }),
  applicationAccepted: counted('activity_application_accepted'),
  applicationDeclined: counted('activity_application_declined'),
  memberVerified: counted('activity_member_verified'),
  memberRemoved: counted('activity_member_removed'),
  edited: counted('activity_edited'),
  closed: counted('activity_closed'),
  reopened: counted('activity_reopened'),
  archived: counted('activity_archived'),
  deleted: counted('activity_deleted'),
}
