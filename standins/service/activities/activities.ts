import type { Store } from '../data/store.ts'
import { forbidden, notFound } from '../http/refusal.ts'
import type { ContentReports } from '../moderation/content-reports.ts'
import type { Notifications } from '../notifications/notifications.ts'
import type { People } from '../people/people.ts'
import type { Player, Viewer } from '../people/records.ts'
import { takesResults } from './bracket.ts'
import type { Activity } from './records.ts'
import { conflict, createRoster } from './roster.ts'
import { sampleActivities } from './samples.ts'

const TIME_CHECK_MS = 10_000

const USUAL = {
  activityType: 'STANDARD',
  status: 'OPEN',
  queueEnabled: false,
  showHostStream: false,
  joinInstructionType: 'OTHER',
  joinInstructionValue: '',
  questions: [],
  createdAt: new Date(0).toISOString(),
} as const

/** Everything that decides whether a player can join. */
const entryTo = ({ status, bracket, desiredMemberCount, queueEnabled }: Activity) =>
  [status, bracket !== undefined, desiredMemberCount, queueEnabled].join()

const archived = () => conflict('ARCHIVED', 'This activity is archived')

interface ActivitiesOptions {
  store: Store
  people: People
  contentReports: ContentReports
  notifications: Notifications
  now: () => number
}

export type Activities = ReturnType<typeof createActivities>

/** Activities, where players find others to play with. Who may see a host's content also sees their activities. */
export function createActivities({ store, people, contentReports, notifications, now }: ActivitiesOptions) {
  const activities = store.table<Activity>('activities', ({ id }) => id, sampleActivities, USUAL)
  const roster = createRoster({ store, notifications, now })

  function put(activity: Activity): Activity {
    const before = activities.get(activity.id)
    activities.put(activity)
    if (before && entryTo(before) !== entryTo(activity)) roster.signalChange(activity, ['JOINED', 'QUEUED', 'PENDING'])
    return activity
  }

  const tellMembers = (ended: Activity) => roster.tellAll(ended, 'ACTIVITY_ARCHIVED', 'activityOver')

  function archive(activity: Activity): Activity {
    const ended = put({ ...activity, status: 'ARCHIVED' })
    tellMembers(ended)
    return ended
  }

  const isOver = ({ status, expiresAt }: Activity) =>
    status !== 'ARCHIVED' && expiresAt !== undefined && Date.parse(expiresAt) <= now()

  function archiveEnded() {
    // All are archived before anybody is told: telling looks the activity up, which comes here again.
    activities
      .filter(isOver)
      .map((activity) => put({ ...activity, isTimeUp: true, status: 'ARCHIVED' }))
      .forEach(tellMembers)
  }
  // Checked regularly, so that the members are notified even if nobody opens the activity.
  setInterval(archiveEnded, TIME_CHECK_MS).unref()

  function maySee(viewer: Viewer, activity: Activity) {
    const { id, hostId } = activity
    const isOwn = viewer?.userId === hostId
    if (!people.maySee(viewer, hostId) || contentReports.isWithheld('ACTIVITY', id, { isOwn })) return false
    return people.mayRead(viewer, hostId) || roster.memberOf(activity, viewer) !== undefined
  }

  function findWhere(viewer: Viewer, isMeant: (activity: Activity) => boolean) {
    archiveEnded()
    const found = activities.find(isMeant)
    const isOpen = found && (maySee(viewer, found) || contentReports.mayReview(viewer, 'ACTIVITY', found.id))
    if (!isOpen) throw notFound('activity')
    return found
  }
  const findFor = (viewer: Viewer, id: string) =>
    findWhere(viewer, (activity) => activity.id.toLowerCase() === id.toLowerCase())

  function findHosted(player: Player, id: string) {
    const found = findFor(player, id)
    if (found.hostId !== player.userId) throw forbidden('Only the host may do this')
    return found
  }

  /** Newest first. */
  function visibleTo(viewer: Viewer) {
    archiveEnded()
    return activities
      .filter((activity) => maySee(viewer, activity))
      .toSorted((a, b) => b.createdAt.localeCompare(a.createdAt))
  }

  function remove(activity: Activity) {
    roster.forgetActivity(activity)
    activities.remove(({ id }) => id === activity.id)
  }

  return {
    roster,
    findFor,
    /** For moderation: finds the activity whoever may see it. */
    get: (id: string) => activities.get(id),
    findBySlugFor: (viewer: Viewer, slug: string) =>
      findWhere(viewer, (activity) => activity.slug === slug.toLowerCase()),
    visibleTo,
    hostedBy: (player: Player) => visibleTo(player).filter(({ hostId }) => hostId === player.userId),
    /** All activities of the host, including those that staff have taken down. */
    keptBy: ({ userId }: Player) => activities.filter(({ hostId }) => hostId === userId),
    findHosted,
    /** Use it before changes: throws if the player isn't the host, or if the activity is archived. */
    findRunning(player: Player, id: string) {
      const found = findHosted(player, id)
      if (found.status === 'ARCHIVED') throw archived()
      return found
    },
    /** Use it before entering results. Unlike `findRunning`, it also works when the tournament's time is up. */
    findPlayed(player: Player, id: string) {
      const found = findHosted(player, id)
      if (!takesResults(found)) throw archived()
      return found
    },
    madeBy: (requestKey: string) => activities.find((activity) => activity.requestKey === requestKey),
    isSlugTaken: (slug: string, by: Activity) => activities.find((each) => each.slug === slug && each.id !== by.id),
    put,
    archive,
    remove,
    forget(player: Player) {
      activities.filter(({ hostId }) => hostId === player.userId).forEach(remove)
      activities.all().forEach((activity) => roster.forget(activity, player))
    },
  }
}
