/*
 * Makes the requests for moderation: reading reports and past actions, deciding on reports,
 * sanctioning players, and removing or restoring their content. Each call names its endpoint and,
 * where the answer is used, the shape it needs, then passes the request through `readResult` or
 * `logged` with its own message. The module keeps no state, and `useModerationApi` returns the
 * same object each time.
 */
import type {
  ReportAction,
  ReportedKind,
  ReportState,
  ReportStatus,
  Sanction,
} from '../../../../shared/service/management/moderation.ts'
import { ask } from '../../../core/service/ask.ts'
import { httpStatusOf } from '../../../core/service/http.ts'
import { logged, readResult } from '../../../core/service/quiet.ts'
import { DELETION_MS } from '../api/patience.ts'
import { given } from '../api/items-page.ts'

export type {
  ContentReport,
  ModerationAction,
  ReportAction,
  ReportDetail,
  ReportedKind,
  ReportedSummary,
  ReportStatus,
  Sanction,
} from '../../../../shared/service/management/moderation.ts'

/** All kinds of content, in the order of the filter. */
export const REPORTED_KINDS = [
  'POST',
  'COMMENT',
  'RATING',
  'ACTIVITY',
  'USER_PROFILE',
  'PLAYLIST',
  'BLOG_POST',
  'TEAM',
  'CLOUD_CLIP',
  'STYLE_PACK',
  'STYLE_SOUND',
] as const satisfies readonly ReportedKind[]

export const USUAL_SUSPENSION_DAYS = 7

const AUTHOR = { displayName: '' } as const
/**
 * The shape for a single report with its content. A post, a comment and a summary each have their
 * own field, and the comment also brings the post it belongs to.
 */
const REPORT_DETAIL = {
  report: { reportId: '' },
  reportedPost: { nothingOr: { author: AUTHOR, media: [{ mediaLink: '' }] } },
  reportedComment: { nothingOr: { author: AUTHOR, parentPost: { nothingOr: { author: AUTHOR } } } },
  reportedContentSummary: { nothingOr: { targetId: '' } },
} as const

/** Restores the player's removed content. Undefined if nothing has been removed since the last time. */
async function restoreUserContent(userId: string) {
  try {
    return await ask(
      'POST /api/moderation/users/:userId/restore-content',
      { userId },
      { timeoutMs: DELETION_MS, needs: {} },
    )
  } catch (error) {
    // A 409 is an expected outcome here, so it resolves to undefined. As this happens before
    // `logged` sees the promise, it isn't treated as a failure; any other error is passed on.
    if (httpStatusOf(error) === 409) return undefined
    throw error
  }
}

const moderationApi = {
  // An empty `status` or `targetType` stands for no choice in that filter; both go through `given`
  // before they enter the query.
  listReports: (status: ReportStatus | '', targetType: ReportedKind | '', page: number, size: number) =>
    readResult(
      ask(
        'GET /api/content-reports',
        { query: { page, size, status: given(status), targetType: given(targetType) } },
        { needs: { content: [{ reportId: '' }] } },
      ),
      'Failed to list content reports:',
    ),
  getReportDetail: (reportId: string) =>
    logged(
      ask('GET /api/content-reports/:reportId', { reportId }, { needs: REPORT_DETAIL }),
      'Failed to load report detail:',
    ),
  /** Refused if somebody else has decided since the report was in the state `seen`. */
  applyReportAction: (reportId: string, action: ReportAction, seen: ReportState) =>
    logged(
      ask('PATCH /api/content-reports/:reportId', { reportId, body: { ...action, seen } }),
      'Failed to apply report action:',
    ),
  sanctionUser: (userId: string, sanction: Sanction) =>
    logged(ask('POST /api/moderation/users/:userId/sanction', { userId, body: sanction }), 'Failed to sanction user:'),
  getActions: (page: number, size: number) =>
    readResult(
      ask('GET /api/moderation/actions', { query: { page, size } }, { needs: { content: [{ actionId: '' }] } }),
      'Failed to list moderation actions:',
    ),
  // Has the same time limit of its own, `DELETION_MS`, as restoring; the other calls here keep the
  // default of `ask`.
  purgeUserContent: (userId: string) =>
    logged(
      ask('POST /api/moderation/users/:userId/purge-content', { userId }, { timeoutMs: DELETION_MS, needs: {} }),
      'Failed to purge user content:',
    ),
  // Callers have to tell three outcomes apart: an answer, undefined if there was nothing to
  // restore, and a rejection.
  restoreUserContent: (userId: string) => logged(restoreUserContent(userId), 'Failed to restore user content:'),
}

/**
 * Calls for the lists return a result with a status. All others reject, and the caller tells the user what went wrong.
 */
export const useModerationApi = () => moderationApi
