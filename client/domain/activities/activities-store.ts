import { defineStore } from 'pinia'
import { onScopeDispose, ref } from 'vue'
import { httpStatusOf } from '../../core/service/http.ts'
import { retryOnceWhenLost } from '../../core/service/quiet.ts'
import { onSessionEnd } from '../../core/session/teardown.ts'
import { onStreamEvent } from '../notifications/index.ts'
import { textOf } from '../notifications/metadata.ts'
import { useActivitiesApi, type ActivityFields, type Application, type NewActivity } from './activities-api.ts'
import { createActivityFeed } from './activity-feed.ts'
import type { Activity, ActivityStatus, MembershipStatus } from './activity.ts'

/** Somebody came to an activity that the player hosts. */
const ARRIVALS = ['ACTIVITY_APPLICATION_RECEIVED', 'ACTIVITY_MEMBER_JOINED', 'ACTIVITY_QUEUE_JOINED']
/** The player's own place in an activity has changed. */
const DECISIONS = [
  'ACTIVITY_APPLICATION_ACCEPTED',
  'ACTIVITY_APPLICATION_DECLINED',
  'ACTIVITY_MEMBER_REMOVED',
  'ACTIVITY_ARCHIVED',
  'ACTIVITY_QUEUE_PROMOTED',
  'ACTIVITY_QUEUE_DECLINED',
]

/** The list of activities, the one that is open, and news for the page on which a host manages one. */
export const useActivitiesStore = defineStore('activities', () => {
  const api = useActivitiesApi()
  const { list, ...feed } = createActivityFeed()

  /** Stays while it is loaded anew, and until another one has come. */
  const activeDetail = ref<Activity | null>(null)
  const detailStatus = ref<'idle' | 'loading' | 'ready' | 'error'>('idle')
  /** What was last asked for, by id or slug. */
  let detailKey = ''
  let question = 0

  async function loadDetail(idOrSlug: string) {
    const asked = ++question
    detailKey = idOrSlug
    detailStatus.value = 'loading'
    try {
      const activity = await api.getActivity(idOrSlug)
      if (asked !== question) return
      activeDetail.value = activity
      detailKey = activity.id
      detailStatus.value = 'ready'
    } catch (error) {
      if (asked !== question) return
      if (httpStatusOf(error) === 404) activeDetail.value = null
      detailStatus.value = 'error'
    }
  }

  function resetDetail() {
    question++
    activeDetail.value = null
    detailStatus.value = 'idle'
  }

  /** When the player has gone on to another activity meanwhile, that one stays the wanted one. */
  async function reloadIfOpen(id: string | undefined) {
    if (activeDetail.value && activeDetail.value.id === id) await loadDetail(detailKey)
  }

  /** The player's new place in the open activity holds though it can't be read anew. */
  function notePlace(id: string, viewerStatus: MembershipStatus | null) {
    if (activeDetail.value?.id === id) activeDetail.value = { ...activeDetail.value, viewerStatus }
  }

  function applyUpdatedActivity(activity: Activity): Activity {
    if (activeDetail.value?.id === activity.id) activeDetail.value = activity
    const listed = list.items.find(({ id }) => id === activity.id)
    if (listed) Object.assign(listed, activity)
    return activity
  }

  const manageActivityId = ref<string | null>(null)
  /** Moves when the roster of the managed activity has to be read again. */
  const rosterRefreshTick = ref(0)
  function notifyRosterChanged(id: string | undefined) {
    if (id && id === manageActivityId.value) rosterRefreshTick.value++
  }

  const listeners = [
    ...ARRIVALS.map((type) => onStreamEvent(type, (metadata) => notifyRosterChanged(textOf(metadata, 'activityId')))),
    ...DECISIONS.map((type) => onStreamEvent(type, (metadata) => void reloadIfOpen(textOf(metadata, 'activityId')))),
  ]
  onScopeDispose(() => listeners.forEach((stop) => stop()))
  onSessionEnd('activities', () => {
    feed.resetFeed()
    resetDetail()
    manageActivityId.value = null
  })

  return {
    ...feed,
    activeDetail,
    detailStatus,
    loadDetail,
    resetDetail,
    applyUpdatedActivity,
    rosterRefreshTick,
    manageActivityId,
    notifyRosterChanged,
    setManageActivity(id: string | null) {
      manageActivityId.value = id
    },
    /** With the same key it is made once, however often it is asked for. */
    createActivity: (activity: NewActivity, key: string = crypto.randomUUID()) =>
      retryOnceWhenLost(() => api.createActivity(activity, key)),
    async joinActivity(id: string, application?: Application) {
      const membership = await retryOnceWhenLost(() => api.joinActivity(id, application))
      notePlace(id, membership.status)
      await reloadIfOpen(id)
      return membership
    },
    async leaveActivity(id: string) {
      await retryOnceWhenLost(() => api.leaveActivity(id))
      notePlace(id, null)
      await reloadIfOpen(id)
    },
    updateActivity: async (id: string, changes: Partial<ActivityFields>) =>
      applyUpdatedActivity(await api.updateActivity(id, changes)),
    changeStatus: async (id: string, status: ActivityStatus) =>
      applyUpdatedActivity(await api.changeStatus(id, status)),
    uploadActivityImage: async (id: string, image: File) =>
      applyUpdatedActivity(await api.uploadActivityImage(id, image)),
    removeActivityImage: async (id: string) => applyUpdatedActivity(await api.removeActivityImage(id)),
    setActivitySlug: async (id: string, slug: string) => applyUpdatedActivity(await api.setActivitySlug(id, slug)),
    async deleteActivity(id: string) {
      await api.deleteActivity(id)
      list.remove(id)
      if (activeDetail.value?.id === id) resetDetail()
    },
  }
})
