import type { PageQuery } from '../pages.ts'
import type { ItemsPage } from './items.ts'

export type FailureStatus = 'NEW' | 'INVESTIGATING' | 'RESOLVED'

interface ReportHead {
  readonly reportId: string
  readonly status: FailureStatus
  readonly reportingUsername?: string | null
  readonly createdAt: string
  /** The player's own words. */
  readonly note?: string | null
}

export interface FailureSummary extends ReportHead {
  readonly primaryReason: string
  readonly eventCount: number
  readonly appVersion?: string | null
  readonly platform?: string | null
  readonly runtime?: string | null
}

/** One clip that could not be saved, and how things stood on that PC. */
export interface ClipFailure {
  readonly eventId: string
  readonly reason: string
  readonly occurredAt: string
  readonly detail?: string | null
  readonly game?: string | null
  readonly clipLengthSeconds?: number | null
  readonly captureHeight?: number | null
  readonly clippingEnabled?: boolean | null
  readonly recordMicrophone?: boolean | null
  readonly bufferArmed?: boolean | null
  readonly clipsFolderFreeBytes?: number | null
  readonly osRelease?: string | null
  /** The last lines before it, as JSON or as plain text. */
  readonly logTail?: string | null
}

interface FailureReport extends ReportHead {
  readonly events: readonly ClipFailure[]
}

/** The same as the player's computer tells it, with whatever else it knows. */
interface ToldFailure extends Readonly<Record<string, unknown>> {
  readonly id: string
  readonly reason: string
  readonly occurredAt: string
  readonly logTail: readonly { readonly at: string; readonly level: string; readonly message: string }[]
}

export interface ClipFailureCalls {
  'POST /api/diagnostics/clip-failures': {
    body: { note?: string | undefined; reports: readonly ToldFailure[] }
  }
  'GET /api/management/diagnostics/clip-failures': {
    query: PageQuery & { status?: FailureStatus | undefined; reason?: string | undefined }
    answer: ItemsPage<FailureSummary>
  }
  /** Those of all reports. */
  'GET /api/management/diagnostics/clip-failures/reasons': { answer: readonly string[] }
  'GET /api/management/diagnostics/clip-failures/:reportId': { answer: FailureReport }
  'PATCH /api/management/diagnostics/clip-failures/:reportId/status': {
    query: { status: FailureStatus }
    answer: Pick<FailureReport, 'status'>
  }
  /** Markdown. */
  'GET /api/management/diagnostics/clip-failures/:reportId/export': { answer: Blob }
}
