import { randomUUID } from 'node:crypto'
import type { Store } from '../data/store.ts'
import type { Player, Viewer } from '../people/records.ts'
import { isStaff } from '../people/staff.ts'
import { sampleContentReports } from './samples.ts'

export const REPORTABLE = [
  'POST',
  'COMMENT',
  'RATING',
  'PLAYLIST',
  'ACTIVITY',
  'BLOG_POST',
  'CLOUD_CLIP',
  'STYLE_PACK',
  'STYLE_SOUND',
  'USER_PROFILE',
] as const
export type ContentKind = (typeof REPORTABLE)[number]

export interface ContentReport {
  reportId: string
  targetType: ContentKind
  targetId: string
  reportReason: string
  reportDescription: string | null
  /** The id of a player, or the result of `guestAt` for a guest. Empty after the player was deleted. */
  reporterId: string
  /** The reporter's account was less than a day old. */
  isByNewcomer?: boolean
  createdAt: string
  status: 'OPEN' | 'REVIEWING' | 'RESOLVED' | 'DISMISSED'
  /** Staff have taken the content down. */
  removed: boolean
}

/** Content that was hidden when staff removed everything by a player. Staff can restore it. */
interface PurgedContent {
  targetType: 'POST' | 'COMMENT'
  targetId: string
  ownerId: string
}

export type ContentReports = ReturnType<typeof createContentReports>

/** Guests are told apart by address only. The same person may use several. */
export const guestAt = (address = '') => `guest ${address}`
/** Anybody can make many reports as a guest or with new accounts. Staff read them, but they hide nothing. */
const hides = ({ reporterId, isByNewcomer }: ContentReport) => !isByNewcomer && !reporterId.startsWith('guest')

/** After this many reports, content is hidden until staff have looked at it. */
const ENOUGH_REPORTS = 3

/** Reports of content, and the decisions of staff. */
export function createContentReports({ store, now }: { store: Store; now: () => number }) {
  const reports = store.table<ContentReport>('content-reports', ({ reportId }) => reportId, sampleContentReports)
  const purged = store.table<PurgedContent>('purged-content', ({ targetType, targetId }) => `${targetType} ${targetId}`)

  const about = (targetType: ContentKind, targetId: string) =>
    reports.filter((report) => report.targetType === targetType && report.targetId === targetId)

  /**
   * Whether the content was removed together with everything else by its author. Nobody can see it then, not even
   * staff.
   */
  const isPurged = (targetType: ContentKind, targetId: string) => purged.get(`${targetType} ${targetId}`) !== undefined

  /** Whether staff have decided that nobody may see the content any more, not even its owner. */
  const isTakenDown = (targetType: ContentKind, targetId: string, found = about(targetType, targetId)) =>
    isPurged(targetType, targetId) || found.some(({ removed }) => removed)

  return {
    get: (reportId: string) => reports.get(reportId),
    /** Newest first, if wanted only those with this status or about this kind of content. */
    list: (status: string | null, targetType: string | null) =>
      reports
        .filter((report) => (!status || report.status === status) && (!targetType || report.targetType === targetType))
        .toReversed() // several may come in the same millisecond
        .toSorted((a, b) => b.createdAt.localeCompare(a.createdAt)),
    /** Staff may open all reported content, whoever else may see it. */
    mayReview: (viewer: Viewer, targetType: ContentKind, targetId: string) =>
      isStaff('admin', viewer) && about(targetType, targetId).length > 0,
    hasReported: (reporterId: string | undefined, targetType: ContentKind, targetId: string) =>
      about(targetType, targetId).some((report) => report.reporterId === reporterId),
    isTakenDown,
    /**
     * Whether the content is hidden: taken down, or reported by several players and not checked yet. Until staff have
     * checked it, its owner still sees it.
     */
    isWithheld(targetType: ContentKind, targetId: string, { isOwn = false } = {}) {
      const all = about(targetType, targetId)
      if (isTakenDown(targetType, targetId, all)) return true
      const open = all.filter(({ status }) => status === 'OPEN' || status === 'REVIEWING')
      return !isOwn && open.filter(hides).length >= ENOUGH_REPORTS
    },
    file: (report: Omit<ContentReport, 'reportId' | 'createdAt' | 'status' | 'removed'>) =>
      reports.put({
        ...report,
        reportId: randomUUID(),
        createdAt: new Date(now()).toISOString(),
        status: 'OPEN',
        removed: false,
      }),
    /** Content that was taken down stays so, even if the report's status changes later. */
    decide: (
      { reportId, removed }: ContentReport,
      { status, removed: isRemoved }: Pick<ContentReport, 'status' | 'removed'>,
    ) => reports.change(reportId, { status, removed: removed || isRemoved }),
    withdraw({ reportId }: ContentReport) {
      reports.remove((report) => report.reportId === reportId)
    },
    isPurged,
    purge: (content: PurgedContent) => purged.put(content),
    /** Restores everything that was removed since the last time. Returns how much that was. */
    restore: ({ userId }: Player) => {
      const count = (kind: PurgedContent['targetType']) =>
        purged.remove(({ ownerId, targetType }) => ownerId === userId && targetType === kind)
      return { posts: count('POST'), comments: count('COMMENT') }
    },
    forget(userId: string) {
      reports.remove((report) => report.reporterId === userId && !report.removed)
      // The reports are kept without their reporter, so that content that was taken down stays so.
      for (const { reportId } of reports.filter((report) => report.reporterId === userId)) {
        reports.change(reportId, { reporterId: '' })
      }
      purged.remove(({ ownerId }) => ownerId === userId)
    },
  }
}
