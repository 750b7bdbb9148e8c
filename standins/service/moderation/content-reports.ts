import { randomUUID } from 'node:crypto'
import type { Store } from '../data/store.ts'
import type { Player, Viewer } from '../people/records.ts'
import { isStaff } from '../people/staff.ts'
import { sampleContentReports } from './samples.ts'

/** Every kind of content that players report. */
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
  /** A player's id, or what `guestAt` makes of a guest; empty once the player is gone. */
  reporterId: string
  createdAt: string
  status: 'OPEN' | 'REVIEWING' | 'RESOLVED' | 'DISMISSED'
  /** Staff took the content down. */
  removed: boolean
}

/** What a player wrote, and staff took out together with all the rest; it comes back if they want. */
interface PurgedContent {
  targetType: 'POST' | 'COMMENT'
  targetId: string
  ownerId: string
}

export type ContentReports = ReturnType<typeof createContentReports>

/** Nobody knows who they are: one person may come from three addresses. */
export const guestAt = (address = '') => `guest ${address}`
const isByGuest = ({ reporterId }: ContentReport) => reporterId.startsWith('guest')

/** Content that this many players reported waits, hidden, for staff to look at it. */
const ENOUGH_REPORTS = 3

/** What players say is wrong with other players' content, and what comes of it. */
export function createContentReports({ store, now }: { store: Store; now: () => number }) {
  const reports = store.table<ContentReport>('content-reports', ({ reportId }) => reportId, sampleContentReports)
  const purged = store.table<PurgedContent>('purged-content', ({ targetType, targetId }) => `${targetType} ${targetId}`)

  const about = (targetType: ContentKind, targetId: string) =>
    reports.filter((report) => report.targetType === targetType && report.targetId === targetId)

  /** Nobody sees it then, its author and staff included. */
  const isPurged = (targetType: ContentKind, targetId: string) => purged.get(`${targetType} ${targetId}`) !== undefined

  return {
    get: (reportId: string) => reports.get(reportId),
    /** Newest first, those of one state or about one kind of content if that is given. */
    list: (status: string | null, targetType: string | null) =>
      reports
        .filter((report) => (!status || report.status === status) && (!targetType || report.targetType === targetType))
        .toSorted((a, b) => b.createdAt.localeCompare(a.createdAt)),
    /** Staff open what was reported, whoever else may see it. */
    mayReview: (viewer: Viewer, targetType: ContentKind, targetId: string) =>
      isStaff('admin', viewer) && about(targetType, targetId).length > 0,
    hasReported: (reporterId: string | undefined, targetType: ContentKind, targetId: string) =>
      about(targetType, targetId).some((report) => report.reporterId === reporterId),
    /** Staff have looked at it, and it may not be seen any more. */
    isTakenDown: (targetType: ContentKind, targetId: string) =>
      isPurged(targetType, targetId) || about(targetType, targetId).some(({ removed }) => removed),
    /** Hidden from other players: taken down, or reported by several of them and not looked at yet. */
    isWithheld(targetType: ContentKind, targetId: string) {
      const all = about(targetType, targetId)
      const open = all.filter(({ status }) => status === 'OPEN' || status === 'REVIEWING')
      return all.some(({ removed }) => removed) || open.filter((each) => !isByGuest(each)).length >= ENOUGH_REPORTS
    },
    file: (report: Omit<ContentReport, 'reportId' | 'createdAt' | 'status' | 'removed'>) =>
      reports.put({
        ...report,
        reportId: randomUUID(),
        createdAt: new Date(now()).toISOString(),
        status: 'OPEN',
        removed: false,
      }),
    /** What was taken down stays so, whatever becomes of its report. */
    decide: (
      { reportId, removed }: ContentReport,
      { status, removed: isRemoved }: Pick<ContentReport, 'status' | 'removed'>,
    ) => reports.change(reportId, { status, removed: removed || isRemoved }),
    withdraw({ reportId }: ContentReport) {
      reports.remove((report) => report.reportId === reportId)
    },
    isPurged,
    purge: (content: PurgedContent) => purged.put(content),
    /** Brings back what all purges since the last time took; answers how much that was. */
    restore: ({ userId }: Player) => {
      const count = (kind: PurgedContent['targetType']) =>
        purged.remove(({ ownerId, targetType }) => ownerId === userId && targetType === kind)
      return { posts: count('POST'), comments: count('COMMENT') }
    },
    forget(userId: string) {
      reports.remove((report) => report.reporterId === userId && !report.removed)
      // What was taken down stays so, when nobody is left who reported it, too.
      for (const { reportId } of reports.filter((report) => report.reporterId === userId)) {
        reports.change(reportId, { reporterId: '' })
      }
      purged.remove(({ ownerId }) => ownerId === userId)
    },
  }
}
