/*
 * Gives each activity endpoint a function that fills in the route, the query or body, and the
 * `needs` that outline the answer. The three lists go through `readResult`, and the other calls
 * through `logged`. Deleting, leaving and removing also pass through `untilGone`, which takes a
 * function instead of a started request. Nothing is kept here: merging an answer into the list is
 * up to the store.
 */
import type {
  ActivityFields,
  ActivityFilters,
  ActivitySort,
  ActivityStatus,
  Application,
  NewActivity,
} from '../../../shared/service/activities.ts'
import { ask } from '../../core/service/ask.ts'
import { LONG_TIMEOUT_MS } from '../../core/service/http.ts'
import { logged, readResult, untilGone } from '../../core/service/quiet.ts'
import { PERSON } from '../../core/service/record-needs.ts'
import { isActivityId } from './activity.ts'

export type {
  ActivityFields,
  ActivityFilters,
  ActivitySort,
  Application,
  NewActivity,
} from '../../../shared/service/activities.ts'

/**
 * The lists ask for these few fields, while calls that answer a single activity build on them with
 * `FULL_ACTIVITY`. A field added here is therefore needed in both.
 */
const ACTIVITY = { id: '', host: PERSON, desiredMemberCount: 0, joinedCount: 0 } as const
/**
 * The host's stream may be missing, hence `nothingOr`. Members and questions carry no such mark,
 * though empty lists will do.
 */
const FULL_ACTIVITY = {
  ...ACTIVITY,
  hostStream: { nothingOr: { twitchLogin: '', viewerCount: 0 } },
  members: [PERSON],
  questions: [{ id: '' }],
} as const

/** All calls but the lists fail with what the service said, after a line in the log. */
export const useActivitiesApi = () => ({
  // The ids of the games travel as one value: `['a', 'b']` becomes `a,b`. An empty list joins to
  // an empty string, which `|| undefined` turns into no parameter at all.
  getActivities: (page: number, size: number, filters: ActivityFilters, gameIds: readonly string[] = []) =>
    readResult(
      ask(
        'GET /api/activities',
        { query: { page, size, ...filters, gameIds: gameIds.join(',') || undefined } },
        { needs: { content: [ACTIVITY] } },
      ),
      'Error fetching activities:',
    ),
  getMyHostedActivities: (page: number, size: number, sort?: ActivitySort) =>
    readResult(
      ask('GET /api/activities/hosted', { query: { page, size, sort } }, { needs: { content: [ACTIVITY] } }),
      'Error fetching hosted activities:',
    ),
  getMyJoinedActivities: (page: number, size: number, sort?: ActivitySort) =>
    readResult(
      ask('GET /api/activities/joined', { query: { page, size, sort } }, { needs: { content: [ACTIVITY] } }),
      'Error fetching joined activities:',
    ),
  // The form of the text alone decides the route, so just one request is made. A slug shaped like
  // an id would be looked up as an id.
  getActivity: (idOrSlug: string) =>
    isActivityId(idOrSlug)
      ? logged(ask('GET /api/activities/:id', { id: idOrSlug }, { needs: FULL_ACTIVITY }), 'Error fetching activity:')
      : logged(
          ask('GET /api/activities/slug/:slug', { slug: idOrSlug }, { needs: FULL_ACTIVITY }),
          'Error fetching activity by slug:',
        ),
  /** With the same key it is made once, however often it is asked for. */
  createActivity: (activity: NewActivity, requestKey: string) =>
    logged(
      ask('POST /api/activities', { body: activity }, { requestKey, needs: FULL_ACTIVITY }),
      'Error creating activity:',
    ),
  // Only the given fields are sent, yet the whole activity comes back, which lets the store write
  // it over the listed one.
  updateActivity: (id: string, changes: Partial<ActivityFields>) =>
    logged(
      ask('PATCH /api/activities/:id', { id, body: changes }, { needs: FULL_ACTIVITY }),
      'Error updating activity:',
    ),
  changeStatus: (id: string, status: ActivityStatus) =>
    logged(
      ask('PATCH /api/activities/:id/status', { id, body: { status } }, { needs: FULL_ACTIVITY }),
      'Error changing activity status:',
    ),
  setActivitySlug: (id: string, slug: string) =>
    logged(
      ask('PATCH /api/activities/:id/slug', { id, body: { slug } }, { needs: FULL_ACTIVITY }),
      'Error setting activity slug:',
    ),
  // The picture goes as a form instead of a JSON body, and with the longer timeout, since a file
  // can take much longer to send than the other changes.
  uploadActivityImage: (id: string, image: File) =>
    logged(
      ask(
        'PATCH /api/activities/:id/image',
        { id, form: { file: image } },
        { needs: FULL_ACTIVITY, timeoutMs: LONG_TIMEOUT_MS },
      ),
      'Error uploading activity image:',
    ),
  removeActivityImage: (id: string) =>
    logged(ask('DELETE /api/activities/:id/image', { id }, { needs: FULL_ACTIVITY }), 'Error removing activity image:'),
  deleteActivity: (id: string) =>
    logged(
      untilGone(() => ask('DELETE /api/activities/:id', { id })),
      'Error deleting activity:',
    ),
  // Without an application an empty object is sent, so there is still a body. The answer needs
  // only a status: it is not an activity and must not be merged into the list.
  joinActivity: (id: string, application: Application = {}) =>
    logged(
      ask('POST /api/activities/:id/join', { id, body: application }, { needs: { status: '' } }),
      'Error joining activity:',
    ),
  leaveActivity: (id: string) =>
    logged(
      untilGone(() => ask('DELETE /api/activities/:id/membership', { id })),
      'Error leaving activity:',
    ),
  // No needs are stated for this answer, so callers should not build on its fields.
  setHostParticipating: (id: string, participating: boolean) =>
    logged(
      ask('PATCH /api/activities/:id/host-participation', { id, body: { participating } }),
      'Error updating host participation:',
    ),
  getRoster: (id: string) =>
    logged(
      ask('GET /api/activities/:id/members', { id }, { needs: [{ id: '', createdAt: '', user: PERSON }] }),
      'Error fetching activity roster:',
    ),
  reviewApplication: (id: string, memberId: string, status: 'JOINED' | 'REJECTED') =>
    logged(
      ask('PATCH /api/activities/:id/members/:memberId', { id, memberId, body: { status } }, { needs: { status: '' } }),
      'Error reviewing application:',
    ),
  // The queued member goes into the path and the one who makes room into the body. Both are plain
  // strings, so the compiler would not notice if a caller mixed them up.
  swapQueuedMember: (id: string, queuedId: string, displacedMemberId: string) =>
    logged(
      ask('PATCH /api/activities/:id/members/:memberId/swap', {
        id,
        memberId: queuedId,
        body: { displacedMemberId },
      }),
      'Error swapping queued member:',
    ),
  verifyMember: (id: string, memberId: string) =>
    logged(
      ask('PATCH /api/activities/:id/members/:memberId/verify', { id, memberId, body: {} }),
      'Error verifying member:',
    ),
  removeMember: (id: string, memberId: string) =>
    logged(
      untilGone(() => ask('DELETE /api/activities/:id/members/:memberId', { id, memberId })),
      'Error removing member:',
    ),
})
