import type { Page, PageQuery } from '../pages.ts'
import type { Person } from '../people.ts'
import type { Post, PostMedia } from '../posts.ts'
import type { ItemsPage } from './items.ts'

export type ReportStatus = 'OPEN' | 'REVIEWING' | 'RESOLVED' | 'DISMISSED'
export type ReportedKind =
  | 'POST'
  | 'COMMENT'
  | 'RATING'
  | 'ACTIVITY'
  | 'USER_PROFILE'
  | 'PLAYLIST'
  | 'BLOG_POST'
  | 'TEAM'
  | 'CLOUD_CLIP'
  | 'STYLE_PACK'
  | 'STYLE_SOUND'
  | 'GAME'

type Named = Pick<Person, 'displayName'>
type Author = Pick<Person, 'userId' | 'displayName'>

export interface ContentReport {
  readonly reportId: string
  readonly targetType: ReportedKind
  readonly reportReason: string
  readonly status: ReportStatus
  readonly reportingUser?: Named | null
  /** Stands for the name of a guest on the desktop. */
  readonly reporterHashPrefix?: string | null
  readonly createdAt: string
  readonly reportDescription?: string | null
}

interface ReportedPost {
  readonly author: Author
  readonly caption?: string | null
  readonly media: readonly Pick<PostMedia, 'mediaType' | 'mediaLink'>[]
}

/** A comment, with what it answers. */
interface ReportedComment {
  readonly author: Author
  readonly body?: string | null
  readonly gifUrl?: string | null
  readonly parentPost?: { readonly author: Named; readonly caption?: string | null } | null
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

/** How a report stands. */
export interface ReportState {
  readonly status: ReportStatus
  readonly contentDeleted: boolean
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

/** Something that staff did. */
export interface ModerationAction {
  readonly actionId: string
  readonly moderator?: Named | null
  readonly actionType: string
  readonly targetUser?: Named | null
  /** Stays when the player is gone. */
  readonly targetUserId?: string | null
  readonly targetContentType?: string | null
  readonly targetContentId?: string | null
  readonly note?: string | null
  readonly createdAt: string
}

interface PurgeCounts {
  readonly posts: number
  readonly comments: number
  readonly ratings: number
  readonly activities: number
  readonly playlists: number
}

export type Rating = 'INAPPROPRIATE' | 'MATURE' | 'FRIENDLY'

/** A post that the content scan rated. */
export interface ScannedPost {
  readonly post: Pick<Post, 'postId' | 'author' | 'title' | 'caption' | 'media'>
  /** HELD ones wait for staff. */
  readonly status?: Post['status']
  readonly rating: Rating
  readonly labels?: string | null
  readonly scannedAt?: string | null
}

export type SafetyDecision =
  | { readonly action: 'APPROVE'; readonly rating: 'FRIENDLY' | 'MATURE' }
  | { readonly action: 'REMOVE' }

export interface ModerationCalls {
  'GET /api/content-reports': {
    query: PageQuery & { status?: ReportStatus | undefined; targetType?: ReportedKind | undefined }
    answer: Page<ContentReport>
  }
  'GET /api/content-reports/:reportId': { answer: ReportDetail }
  /** Refused with 409 when the report no longer stands as staff saw it. */
  'PATCH /api/content-reports/:reportId': { body: ReportAction & { readonly seen: ReportState } }

  'GET /api/moderation/actions': { query: PageQuery; answer: Page<ModerationAction> }
  'POST /api/moderation/users/:userId/sanction': { body: Sanction }
  'POST /api/moderation/users/:userId/purge-content': { answer: PurgeCounts }
  /** Refused with 409 when there has been no purge since the last time. */
  'POST /api/moderation/users/:userId/restore-content': { answer: Pick<PurgeCounts, 'posts' | 'comments'> }

  'GET /api/management/content-safety': { query: PageQuery & { rating: Rating }; answer: ItemsPage<ScannedPost> }
  /** Refused with 409 when the post no longer has the rating that staff saw. */
  'PATCH /api/management/content-safety/:postId': { body: SafetyDecision & { readonly seenRating: Rating } }
}
