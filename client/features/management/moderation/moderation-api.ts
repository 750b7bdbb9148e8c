import { api, authJsonConfig, httpStatusOf, path } from '../../../core/service/http.ts'
import type { Page } from '../../../core/service/page.ts'
import { logged } from '../../../core/service/quiet.ts'
import { DELETION_MS } from '../api/patience.ts'

export type ReportStatus = 'OPEN' | 'REVIEWING' | 'RESOLVED' | 'DISMISSED'

/** Kinds of content in the order in which the filter offers them. */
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
] as const
export type ReportedKind = (typeof REPORTED_KINDS)[number] | 'GAME'

interface Author {
  readonly userId: string
  readonly displayName: string
}

export interface ContentReport {
  readonly reportId: string
  readonly targetType: ReportedKind
  readonly reportReason: string
  readonly status: ReportStatus
  readonly reportingUser?: Pick<Author, 'displayName'> | null
  /** Stands for the name of a guest on the desktop. */
  readonly reporterHashPrefix?: string | null
  readonly createdAt: string
  readonly reportDescription?: string | null
}

export interface ReportedPost {
  readonly author: Author
  readonly caption?: string | null
  readonly media: readonly { readonly mediaType: 'IMAGE' | 'VIDEO'; readonly mediaLink: string }[]
}

export interface ReportedComment {
  readonly author: Author
  readonly body?: string | null
  readonly gifUrl?: string | null
  readonly parentPost?: { readonly author: Pick<Author, 'displayName'>; readonly caption?: string | null } | null
  readonly parentContent?: {
    readonly authorDisplayName?: string | null
    readonly targetType: string
    readonly targetId: string
  } | null
}

export interface ReportedSummary {
  readonly targetType: ReportedKind
  readonly targetId: string
  readonly authorUserId?: string | null
  readonly authorDisplayName?: string | null
  /** Of a sound, as is its address. */
  readonly title?: string | null
  readonly mediaUrl?: string | null
}

/** A report with what it is about, as far as that is still there. */
export interface ReportDetail {
  readonly report: ContentReport
  readonly contentDeleted: boolean
  readonly reportedPost?: ReportedPost | null
  readonly reportedComment?: ReportedComment | null
  readonly reportedContentSummary?: ReportedSummary | null
}

export interface ReportAction {
  readonly status: Exclude<ReportStatus, 'OPEN'>
  readonly removeContent: boolean
  readonly note: string | null
}

export interface Sanction {
  readonly action: 'WARN' | 'SUSPEND' | 'BAN' | 'REINSTATE'
  /** Of a suspension only. */
  readonly durationDays: number | null
  readonly reason: string | null
}

export const USUAL_SUSPENSION_DAYS = 7

/** Something that staff did. */
export interface ModerationAction {
  readonly actionId: string
  readonly moderator?: Pick<Author, 'displayName'> | null
  readonly actionType: string
  readonly targetUser?: Pick<Author, 'displayName'> | null
  readonly targetContentType?: string | null
  readonly targetContentId?: string | null
  readonly note?: string | null
  readonly createdAt: string
}

export interface PurgeCounts {
  readonly posts: number
  readonly comments: number
  readonly ratings: number
  readonly activities: number
  readonly playlists: number
}

const long = () => ({ ...authJsonConfig(), timeoutMs: DELETION_MS })

/** What the service brings back, or nothing when there has been no purge since the last time. */
async function restoreUserContent(userId: string): Promise<Pick<PurgeCounts, 'posts' | 'comments'> | undefined> {
  try {
    return await api.post(path`/api/moderation/users/${userId}/restore-content`, undefined, long())
  } catch (error) {
    if (httpStatusOf(error) === 409) return undefined
    throw error
  }
}

const moderationApi = {
  listReports: (status: ReportStatus | '', targetType: ReportedKind | '', page: number, size: number) =>
    api.get<Page<ContentReport>>('/api/content-reports', {
      ...authJsonConfig(),
      query: { page, size, status: status || undefined, targetType: targetType || undefined },
    }),
  getReportDetail: (reportId: string) =>
    logged(
      api.get<ReportDetail>(path`/api/content-reports/${reportId}`, authJsonConfig()),
      'Failed to load report detail:',
    ),
  applyReportAction: (reportId: string, action: ReportAction) =>
    logged(
      api.patch(path`/api/content-reports/${reportId}`, action, authJsonConfig()),
      'Failed to apply report action:',
    ),
  sanctionUser: (userId: string, sanction: Sanction) =>
    logged(
      api.post(path`/api/moderation/users/${userId}/sanction`, sanction, authJsonConfig()),
      'Failed to sanction user:',
    ),
  getActions: (page: number, size: number) =>
    api.get<Page<ModerationAction>>('/api/moderation/actions', { ...authJsonConfig(), query: { page, size } }),
  purgeUserContent: (userId: string) =>
    logged(
      api.post<PurgeCounts>(path`/api/moderation/users/${userId}/purge-content`, undefined, long()),
      'Failed to purge user content:',
    ),
  restoreUserContent: (userId: string) => logged(restoreUserContent(userId), 'Failed to restore user content:'),
}

/** Every call that fails rejects: who made it says what went wrong. */
export const useModerationApi = () => moderationApi
