import { computed, nextTick, onScopeDispose, reactive, ref, watch } from 'vue'
import { useI18n } from 'vue-i18n'
import { useRouter } from 'vue-router'
import { createQueue, oneAtATime } from '../../../../shared/turns.ts'
import { httpStatusOf } from '../../../core/service/http.ts'
import { retryOnceWhenLost, settled, type NothingToShow } from '../../../core/service/quiet.ts'
import { useRead, type Read } from '../../../core/service/use-read.ts'
import { useAuthenticationStore } from '../../../core/session/auth-store.ts'
import { useKestovaToast } from '../../../core/toast/use-kestova-toast.ts'
import { useActivitiesApi, type ActivityFields } from '../../../domain/activities/activities-api.ts'
import { useActivitiesStore } from '../../../domain/activities/activities-store.ts'
import { activityEvents } from '../../../domain/activities/activity-events.ts'
import type { Activity, ActivityStatus, MembershipStatus, RosterEntry } from '../../../domain/activities/activity.ts'
import { keepFocus } from '../../../widgets/overlay/focus-moves.ts'

const statusEvents = { OPEN: 'reopened', CLOSED: 'closed', ARCHIVED: 'archived' } as const

interface Managed {
  readonly activity: Activity
  readonly roster: readonly RosterEntry[]
}

/**
 * Everything that the host can do with an activity. Each action shows a message with its result, and returns whether it
 * has succeeded.
 */
export function useManagement(id: string) {
  const { t } = useI18n()
  const word = (key: string) => t(`pages.activities.manage.${key}`)
  const router = useRouter()
  const toast = useKestovaToast()
  const api = useActivitiesApi()
  const activities = useActivitiesStore()
  const session = useAuthenticationStore()

  const read: Read<Managed, NothingToShow> = useRead(() => settled(readManaged()))
  async function readManaged(): Promise<Managed> {
    const activity = await api.getActivity(id)
    return { activity, roster: activity.viewerIsHost ? await api.getRoster(id) : [] }
  }
  const take = (part: Partial<Managed>) => read.data && read.put({ ...read.data, ...part })

  const isDeleted = ref(false)
  const activity = computed(() => (isDeleted.value ? undefined : read.data?.activity))
  const withStatus = (wanted: MembershipStatus) => (read.data?.roster ?? []).filter((entry) => entry.status === wanted)
  const members = computed(() => withStatus('JOINED'))

  /** If a part can't be loaded, its last state is kept and the error is logged. */
  const takeRead = (part: Promise<Partial<Managed>>) =>
    part.then(take).catch((error: unknown) => {
      if (httpStatusOf(error) === 404) void read.refresh()
    })
  const refreshRoster = oneAtATime(() => takeRead(api.getRoster(id).then((roster) => ({ roster }))))

  const activityInTurn = createQueue()
  const refreshActivity = oneAtATime(
    () => takeRead(api.getActivity(id).then((changed) => ({ activity: changed }))),
    activityInTurn,
  )
  /** Sends a change. Every answer contains the whole activity. */
  const keep = (call: () => Promise<Activity>) =>
    activityInTurn(async () => {
      const changed = await call()
      take({ activity: changed })
      return changed
    })

  /** Once the player has left the page, nothing here may navigate any more. */
  let isLeft = false
  onScopeDispose(() => (isLeft = true))

  /** A host whose session has ended comes back here after signing in again. */
  const isForeign = () => session.currentUser && read.data && !read.data.activity.viewerIsHost
  watch(isForeign, (leaves) => leaves && router.replace(`/activities/${id}`))
  activities.setManageActivity(id)
  onScopeDispose(() => activities.manageActivityId === id && activities.setManageActivity(null))
  watch(
    () => activities.rosterRefreshTick,
    () => {
      if (!read.data) return
      void refreshRoster()
      void refreshActivity() // its time may be up, or its tournament may have begun
    },
  )

  /** Shows a message with the result. Returns whether the action has succeeded. */
  async function attempt(deed: () => Promise<string>, failure = 'actionError'): Promise<boolean> {
    try {
      toast.showSuccess(word(await retryOnceWhenLost(deed)))
      return true
    } catch {
      toast.showError(word(failure))
      // The reason may be a change from another window, or that the time is up.
      void refreshActivity()
      return false
    }
  }

  /**
   * What is being changed now: the activity, its picture, its link, and single players. Each can only have one change
   * at a time.
   */
  const busy = reactive(new Set<string>())
  async function alone(about: string, deed: () => Promise<boolean>): Promise<boolean> {
    if (busy.has(about)) return false
    busy.add(about)
    return keepFocus(() => deed().finally(() => busy.delete(about)))
  }
  const run = (about: string, deed: () => Promise<string>, failure?: string) =>
    alone(about, () => attempt(deed, failure))
  /**
   * Makes one change for a player, and blocks others until their new place shows. Does nothing if the player has left
   * the old place meanwhile.
   */
  const runOnEntry = ({ id: entryId, status: place }: RosterEntry, deed: () => Promise<string>, about = entryId) =>
    alone(about, async () => {
      const isDone = await attempt(deed)
      await refreshRoster()
      return isDone || !withStatus(place).some((entry) => entry.id === entryId)
    })

  function countEntry(event: 'applicationAccepted' | 'applicationDeclined' | 'memberVerified' | 'memberRemoved') {
    if (activity.value) activityEvents[event](activity.value)
  }

  return reactive({
    isGone: computed(() => read.status === 'not-found'),
    hasFailed: computed(() => !read.data && read.status !== 'loading'),
    activity,
    members,
    applications: computed(() => withStatus('PENDING')),
    /** Those who have waited longest come first. */
    queue: computed(() => withStatus('QUEUED').toSorted((a, b) => a.createdAt.localeCompare(b.createdAt))),
    swappable: computed(() => members.value.filter(({ user }) => user.userId !== activity.value?.host.userId)),
    spotsOpen: computed(() => Math.max(0, (activity.value?.desiredMemberCount ?? 0) - members.value.length)),
    isOpen: computed(() => activity.value?.status === 'OPEN'),
    /** Why nobody can be accepted now. */
    noEntry: computed(() => {
      if (activity.value?.status !== 'OPEN') return word('acceptNeedsOpen')
      return activity.value.hasBegun ? t('pages.activities.detail.begun') : undefined
    }),
    isArchived: computed(() => activity.value?.status === 'ARCHIVED'),
    load: read.load,
    isBusy: (about: string) => busy.has(about),

    /** Accepts an applicant or a player from the queue. If there is no spot, they are in the queue afterwards. */
    letIn: (entry: RosterEntry) =>
      runOnEntry(entry, async () => {
        const { status: place } = await api.reviewApplication(id, entry.id, 'JOINED')
        if (place === 'QUEUED') return 'acceptQueuedToast'
        if (entry.status !== 'PENDING') return 'promotedToast'
        countEntry('applicationAccepted')
        return 'acceptedToast'
      }),
    turnAway: (entry: RosterEntry) =>
      runOnEntry(entry, async () => {
        await api.reviewApplication(id, entry.id, 'REJECTED')
        if (entry.status !== 'PENDING') return 'queueDeclinedToast'
        countEntry('applicationDeclined')
        return 'declinedToast'
      }),
    verify: (entry: RosterEntry) =>
      runOnEntry(entry, async () => {
        await api.verifyMember(id, entry.id)
        countEntry('memberVerified')
        return 'verifiedToast'
      }),
    remove: (entry: RosterEntry) =>
      runOnEntry(entry, async () => {
        await api.removeMember(id, entry.id)
        countEntry('memberRemoved')
        return 'removedToast'
      }),
    swap: (queued: RosterEntry, displaced: RosterEntry) =>
      runOnEntry(
        queued,
        async () => {
          await api.swapQueuedMember(id, queued.id, displaced.id)
          return 'swappedToast'
        },
        'swap',
      ),

    setQueue: (queueEnabled: boolean) =>
      run('activity', async () => {
        await keep(() => activities.updateActivity(id, { queueEnabled }))
        return queueEnabled ? 'queueOpenedToast' : 'queueClosedToast'
      }),
    edit: (changes: Partial<ActivityFields>) =>
      run('activity', async () => {
        activityEvents.edited(await keep(() => activities.updateActivity(id, changes)))
        return 'editedToast'
      }),
    setStatus: (next: ActivityStatus) =>
      run('activity', async () => {
        const event = statusEvents[next]
        activityEvents[event](await keep(() => activities.changeStatus(id, next)))
        return `${event}Toast`
      }),
    async delete() {
      const isDone = await run('activity', async () => {
        await activities.deleteActivity(id)
        if (activity.value) activityEvents.deleted(activity.value)
        return 'deletedToast'
      })
      if (!isDone || isLeft) return isDone
      isDeleted.value = true // comes first, so that an open form closes without a question
      await nextTick()
      void router.push('/activities')
      return isDone
    },
    setImage: (image: File) =>
      run('image', async () => {
        await keep(() => activities.uploadActivityImage(id, image))
        return 'imageUpdatedToast'
      }),
    removeImage: () =>
      run('image', async () => {
        await keep(() => activities.removeActivityImage(id))
        return 'imageRemovedToast'
      }),
    setSlug: (slug: string) =>
      run(
        'link',
        async () => {
          await keep(() => activities.setActivitySlug(id, slug))
          return 'slugSavedToast'
        },
        'slugError',
      ),
  })
}
export type Management = ReturnType<typeof useManagement>
