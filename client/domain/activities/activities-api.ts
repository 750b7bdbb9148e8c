import {
  api,
  authJsonConfig,
  authMultipartConfig,
  longTimeoutApi,
  optionalAuthJsonConfig,
  path,
  withRequestKey,
} from '../../core/service/http.ts'
import type { Page } from '../../core/service/page.ts'
import { logged, readResult, unlessGone } from '../../core/service/quiet.ts'
import {
  isActivityId,
  type Activity,
  type ActivityPrivacy,
  type ActivityStatus,
  type ActivityType,
  type JoinInstructionType,
  type MembershipStatus,
  type RosterEntry,
  type SeedingMode,
} from './activity.ts'

export type ActivitySort = 'NEW' | 'OLD' | 'EXPIRING' | 'POPULAR'

/** What is left out does not narrow the list. */
export interface ActivityFilters {
  readonly sort: ActivitySort
  readonly status?: ActivityStatus | undefined
  readonly privacy?: ActivityPrivacy | undefined
  readonly hasDiscord?: true | undefined
  readonly minTotalPlayers?: number | undefined
  readonly maxTotalPlayers?: number | undefined
  readonly minRemainingPlayers?: number | undefined
  readonly maxRemainingPlayers?: number | undefined
  readonly streamingNow?: true | undefined
}

/** What a host may change later. */
export interface ActivityFields {
  readonly title: string
  readonly description: string
  readonly desiredMemberCount: number
  readonly joinInstructionType: JoinInstructionType
  readonly joinInstructionValue: string
  readonly showHostStream: boolean
  readonly queueEnabled: boolean
  /** Write it with `writeServiceTime`. */
  readonly expiresAt: string
}

export interface NewActivity extends Omit<ActivityFields, 'description' | 'expiresAt'> {
  readonly externalGameId: string
  readonly privacy: ActivityPrivacy
  readonly hostParticipating: boolean
  readonly activityType?: ActivityType
  readonly bracketSeedingMode?: SeedingMode
  readonly description?: string
  readonly expiresAt?: string
  readonly questions?: readonly { readonly prompt: string }[]
}

export interface Application {
  readonly answers?: readonly { readonly questionId: string; readonly answer: string }[]
}

const memberPath = (activityId: string, memberId: string) => path`/api/activities/${activityId}/members/${memberId}`

/** All calls but the lists fail with what the service said, after a line in the log. */
export const useActivitiesApi = () => ({
  getActivities: (page: number, size: number, filters: ActivityFilters, gameIds: readonly string[] = []) =>
    readResult(
      api.get<Page<Activity>>('/api/activities', {
        ...optionalAuthJsonConfig(),
        query: { page, size, ...filters, ...(gameIds.length > 0 && { gameIds: gameIds.join(',') }) },
      }),
      'Error fetching activities:',
    ),
  getMyHostedActivities: (page: number, size: number, sort?: ActivitySort) =>
    readResult(
      api.get<Page<Activity>>('/api/activities/hosted', { ...authJsonConfig(), query: { page, size, sort } }),
      'Error fetching hosted activities:',
    ),
  getMyJoinedActivities: (page: number, size: number, sort?: ActivitySort) =>
    readResult(
      api.get<Page<Activity>>('/api/activities/joined', { ...authJsonConfig(), query: { page, size, sort } }),
      'Error fetching joined activities:',
    ),
  getActivity: (idOrSlug: string) =>
    isActivityId(idOrSlug)
      ? logged(
          api.get<Activity>(path`/api/activities/${idOrSlug}`, optionalAuthJsonConfig()),
          'Error fetching activity:',
        )
      : logged(
          api.get<Activity>(path`/api/activities/slug/${idOrSlug}`, optionalAuthJsonConfig()),
          'Error fetching activity by slug:',
        ),
  /** With the same key it is made once, however often it is asked for. */
  createActivity: (activity: NewActivity, key: string = crypto.randomUUID()) =>
    logged(
      api.post<Activity>('/api/activities', activity, withRequestKey(authJsonConfig(), key)),
      'Error creating activity:',
    ),
  updateActivity: (id: string, changes: Partial<ActivityFields>) =>
    logged(api.patch<Activity>(path`/api/activities/${id}`, changes, authJsonConfig()), 'Error updating activity:'),
  changeStatus: (id: string, status: ActivityStatus) =>
    logged(
      api.patch<Activity>(path`/api/activities/${id}/status`, { status }, authJsonConfig()),
      'Error changing activity status:',
    ),
  setActivitySlug: (id: string, slug: string) =>
    logged(
      api.patch<Activity>(path`/api/activities/${id}/slug`, { slug }, authJsonConfig()),
      'Error setting activity slug:',
    ),
  uploadActivityImage(id: string, image: File) {
    const form = new FormData()
    form.append('file', image, image.name)
    return logged(
      longTimeoutApi.patch<Activity>(path`/api/activities/${id}/image`, form, authMultipartConfig()),
      'Error uploading activity image:',
    )
  },
  removeActivityImage: (id: string) =>
    logged(api.delete<Activity>(path`/api/activities/${id}/image`, authJsonConfig()), 'Error removing activity image:'),
  deleteActivity: (id: string) =>
    logged(unlessGone(api.delete(path`/api/activities/${id}`, authJsonConfig())), 'Error deleting activity:'),
  /** Who is in already stays where they are, so that it may be asked again. */
  joinActivity: (id: string, application: Application = {}) =>
    logged(
      api.post<{ readonly status: MembershipStatus }>(path`/api/activities/${id}/join`, application, authJsonConfig()),
      'Error joining activity:',
    ),
  /** Also takes back an application, or a place in the queue. */
  leaveActivity: (id: string) =>
    logged(unlessGone(api.delete(path`/api/activities/${id}/membership`, authJsonConfig())), 'Error leaving activity:'),
  setHostParticipating: (id: string, participating: boolean) =>
    logged(
      api.patch(path`/api/activities/${id}/host-participation`, { participating }, authJsonConfig()),
      'Error updating host participation:',
    ),
  getRoster: (id: string) =>
    logged(
      api.get<readonly RosterEntry[]>(path`/api/activities/${id}/members`, authJsonConfig()),
      'Error fetching activity roster:',
    ),
  /** Who is let in while there is no spot goes to the queue: the answer tells. */
  reviewApplication: (id: string, memberId: string, status: 'JOINED' | 'REJECTED') =>
    logged(
      api.patch<RosterEntry>(memberPath(id, memberId), { status }, authJsonConfig()),
      'Error reviewing application:',
    ),
  /** The first gets the spot of the second, who leaves for good. */
  swapQueuedMember: (id: string, queuedId: string, displacedMemberId: string) =>
    logged(
      api.patch(`${memberPath(id, queuedId)}/swap`, { displacedMemberId }, authJsonConfig()),
      'Error swapping queued member:',
    ),
  verifyMember: (id: string, memberId: string) =>
    logged(api.patch(`${memberPath(id, memberId)}/verify`, {}, authJsonConfig()), 'Error verifying member:'),
  removeMember: (id: string, memberId: string) =>
    logged(unlessGone(api.delete(memberPath(id, memberId), authJsonConfig())), 'Error removing member:'),
})
