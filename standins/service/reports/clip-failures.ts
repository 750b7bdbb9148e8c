/*
 * Checks, stores and finds reports about clips that desktops couldn't save. sentClipFailures
 * validates what a client sends, and createClipFailures keeps it in a table, with one report
 * holding up to eight failures as its events. Filing a report also drops the player's oldest ones
 * beyond the limit.
 */
import { randomUUID } from 'node:crypto'
import { z } from 'zod'
import type { Store } from '../data/store.ts'
import { notFound } from '../http/refusal.ts'
import type { Player } from '../people/records.ts'
import { sampleClipFailures } from './clip-failure-samples.ts'

/**
 * One line that doesn't fit this shape empties the whole log of its failure, because the array
 * falls back to an empty one. The failure itself is still accepted.
 */
const logLine = z.object({ at: z.string(), level: z.string(), message: z.string() })
/**
 * Makes a detail optional in earnest: a value of the wrong type becomes undefined instead of
 * getting the whole report refused. A captureHeight of '720' is dropped, for example, while 720 is
 * kept.
 */
const fact = <Type extends z.ZodType>(type: Type) =>
  z
    .unknown()
    .transform((value) => type.safeParse(value).data)
    .optional()

/** A clip that a desktop couldn't save, with details of the situation. Unknown fields are kept, too. */
const clipFailure = z.looseObject({
  id: z.string(),
  reason: z.string().min(1).max(100),
  occurredAt: z.string(),
  detail: fact(z.string()),
  game: fact(z.string()),
  clipLengthSeconds: fact(z.number()),
  captureHeight: fact(z.number()),
  clippingEnabled: fact(z.boolean()),
  recordMicrophone: fact(z.boolean()),
  bufferArmed: fact(z.boolean()),
  clipsFolderFreeBytes: fact(z.number()),
  osRelease: fact(z.string()),
  appVersion: fact(z.string()),
  platform: fact(z.string()),
  runtime: fact(z.string()),
  logTail: z.array(logLine).max(1000).catch([]),
})
export type ClipFailure = z.infer<typeof clipFailure>

/** Of one player. Earlier ones are forgotten. */
const MOST_REPORTS = 20
/** Eight failures with a hundred lines of the log each take half of this. */
const MOST_LETTERS = 1_000_000

/**
 * Unknown fields of a failure are kept and have no limit of their own, so the length of the whole
 * as JSON is what bounds them.
 */
export const sentClipFailures = z
  .object({
    note: z.string().max(2000).optional(),
    reports: z.array(clipFailure).min(1).max(8),
  })
  .refine((sent) => JSON.stringify(sent).length <= MOST_LETTERS, 'The report is too long')

export interface ClipFailureReport {
  reportId: string
  userId: string
  createdAt: string
  status: 'NEW' | 'INVESTIGATING' | 'RESOLVED'
  /** A comment by the player. */
  note?: string | undefined
  events: readonly ClipFailure[]
}

/** Reports from players' desktops about clips that they couldn't save. */
export function createClipFailures({ store, now }: { store: Store; now: () => number }) {
  const reports = store.table<ClipFailureReport>('clip-failures', ({ reportId }) => reportId, sampleClipFailures)

  function find(reportId: string) {
    const report = reports.get(reportId)
    if (!report) throw notFound('report')
    return report
  }

  return {
    file({ userId }: Player, { note, reports: events }: z.infer<typeof sentClipFailures>) {
      reports.put({
        reportId: randomUUID(),
        userId,
        createdAt: new Date(now()).toISOString(),
        status: 'NEW',
        note,
        events,
      })
      // Relies on the table giving reports in the order they were filed. With 22 reports of the
      // player the slice holds the first two; with 20 or fewer it is empty and nothing is removed.
      const forgotten = new Set(reports.filter((each) => each.userId === userId).slice(0, -MOST_REPORTS))
      // Compares the objects themselves, not their ids, so the table must hand out the same
      // objects in both calls.
      reports.remove((each) => forgotten.has(each))
    },
    find,
    /** Newest first. */
    list: (status: string | null, reason: string | null) =>
      reports
        .filter((each) => (!status || each.status === status) && (!reason || each.events.some(isFor(reason))))
        .toSorted((a, b) => b.createdAt.localeCompare(a.createdAt)),
    reasons: () => [...new Set(reports.all().flatMap(({ events }) => events.map(({ reason }) => reason)))].toSorted(),
    // find throws for an unknown id, so this can't create a report. The copy has the same reportId
    // and takes the place of the earlier one.
    setStatus: (reportId: string, status: ClipFailureReport['status']) => reports.put({ ...find(reportId), status }),
    forget(player: Player) {
      reports.remove(({ userId }) => userId === player.userId)
    },
  }
}

const isFor = (wanted: string) => (event: ClipFailure) => event.reason === wanted

/** The most frequent reason in the report. */
export function primaryReasonOf({ events }: ClipFailureReport): string {
  // Counts anew for each comparison, which is cheap with eight events at most. Sorting is stable,
  // so in a tie the reason that occurs first wins: `a, b, b, a` gives `a`. Without events the
  // result is an empty string.
  const countOf = ({ reason }: ClipFailure) => events.filter(isFor(reason)).length
  return events.toSorted((a, b) => countOf(b) - countOf(a))[0]?.reason ?? ''
}
