/*
 * Joins the activity feed with a counter that tells the managing page to read its roster again.
 * Changes go to the service first, and the activity that it answers is then merged into the list,
 * so a failed call leaves the list as it was. Events from the stream move the counter only if they
 * carry the id given to `setManageActivity`. The end of the session clears both the feed and that
 * id.
 */
import { defineStore } from 'pinia'
import { onScopeDispose, ref } from 'vue'
import { retryOnceWhenLost } from '../../core/service/quiet.ts'
import { onSessionEnd } from '../../core/session/teardown.ts'
import { onStreamEvent } from '../notifications/index.ts'
import { textOf } from '../notifications/metadata.ts'
import { useActivitiesApi, type ActivityFields, type NewActivity } from './activities-api.ts'
import { createActivityFeed } from './activity-feed.ts'
import type { Activity, ActivityStatus } from './activity.ts'

/** Somebody came to an activity that the player hosts, or went. */
const ROSTER_EVENTS = [
  'ACTIVITY_APPLICATION_RECEIVED',
  'ACTIVITY_MEMBER_JOINED',
  'ACTIVITY_QUEUE_JOINED',
  'ACTIVITY_ROSTER_CHANGED',
]

/** The list of activities, and news for the page on which a host manages one. */
export const useActivitiesStore = defineStore('activities', () => {
  const api = useActivitiesApi()
  // The paged list itself stays private to the store; screens get the feed's refs and functions.
  const { list, ...feed } = createActivityFeed()

  function applyUpdatedActivity(activity: Activity): Activity {
    const listed = list.items.find(({ id }) => id === activity.id)
    // Writes into the listed object, which keeps its place, and fields that the answer lacks keep
    // their values. An activity outside the loaded pages is only handed back.
    if (listed) Object.assign(listed, activity)
    return activity
  }

  const manageActivityId = ref<string | null>(null)
  /** Grows when the roster of the managed activity must be read again. */
  const rosterRefreshTick = ref(0)
  function notifyRosterChanged(id: string | undefined) {
    // While nothing is managed the ref is null, which no id equals.
    if (id && id === manageActivityId.value) rosterRefreshTick.value++
  }

  const listeners = ROSTER_EVENTS.map((type) =>
    onStreamEvent(type, (metadata) => notifyRosterChanged(textOf(metadata, 'activityId'))),
  )
  onScopeDispose(() => listeners.forEach((stop) => stop()))
  onSessionEnd('activities', () => {
    feed.resetFeed()
    manageActivityId.value = null
  })

  return {
    ...feed,
    applyUpdatedActivity,
    rosterRefreshTick,
    manageActivityId,
    notifyRosterChanged,
    setManageActivity(id: string | null) {
      manageActivityId.value = id
    },
    /** With the same key it is made once, however often it is asked for. */
    createActivity: (activity: NewActivity, requestKey: string) =>
      retryOnceWhenLost(() => api.createActivity(activity, requestKey)),
    updateActivity: async (id: string, changes: Partial<ActivityFields>) =>
      applyUpdatedActivity(await api.updateActivity(id, changes)),
    changeStatus: async (id: string, status: ActivityStatus) =>
      applyUpdatedActivity(await api.changeStatus(id, status)),
    uploadActivityImage: async (id: string, image: File) =>
      applyUpdatedActivity(await api.uploadActivityImage(id, image)),
    removeActivityImage: async (id: string) => applyUpdatedActivity(await api.removeActivityImage(id)),
    setActivitySlug: async (id: string, slug: string) => applyUpdatedActivity(await api.setActivitySlug(id, slug)),
    async deleteActivity(id: string) {
      // If this fails, the error reaches the caller and the activity stays listed.
      await api.deleteActivity(id)
      list.remove(id)
    },
  }
})
