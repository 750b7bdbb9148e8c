import { randomUUID } from 'node:crypto'
import type { Store } from '../data/store.ts'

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
  /** A player's id, or where a guest called from. */
  reporterId: string
  createdAt: string
  status: 'OPEN' | 'REVIEWING' | 'RESOLVED' | 'DISMISSED'
  /** Staff took the content down. */
  removed: boolean
}

export type ContentReports = ReturnType<typeof createContentReports>

/** Content that this many people reported waits, hidden, for staff to look at it. */
const ENOUGH_REPORTS = 3

/** What players say is wrong with other players' content, and what comes of it. */
export function createContentReports({ store, now }: { store: Store; now: () => number }) {
  const reports = store.table<ContentReport>('content-reports', ({ reportId }) => reportId)

  const about = (targetType: ContentKind, targetId: string) =>
    reports.filter((report) => report.targetType === targetType && report.targetId === targetId)

  return {
    get: (reportId: string) => reports.get(reportId),
    hasReported: (reporterId: string | undefined, targetType: ContentKind, targetId: string) =>
      about(targetType, targetId).some((report) => report.reporterId === reporterId),
    /** Staff have looked at it, and it may not be seen any more. */
    isTakenDown: (targetType: ContentKind, targetId: string) =>
      about(targetType, targetId).some(({ removed }) => removed),
    /** Hidden from other players: taken down, or reported by several people and not looked at yet. */
    isWithheld(targetType: ContentKind, targetId: string) {
      const all = about(targetType, targetId)
      const open = all.filter(({ status }) => status === 'OPEN' || status === 'REVIEWING')
      return all.some(({ removed }) => removed) || open.length >= ENOUGH_REPORTS
    },
    file: (report: Omit<ContentReport, 'reportId' | 'createdAt' | 'status' | 'removed'>) =>
      reports.put({
        ...report,
        reportId: randomUUID(),
        createdAt: new Date(now()).toISOString(),
        status: 'OPEN',
        removed: false,
      }),
    decide: ({ reportId }: ContentReport, decision: Pick<ContentReport, 'status' | 'removed'>) =>
      reports.change(reportId, decision),
    withdraw({ reportId }: ContentReport) {
      reports.remove((report) => report.reportId === reportId)
    },
    forget(reporterId: string) {
      reports.remove((report) => report.reporterId === reporterId)
    },
  }
}
