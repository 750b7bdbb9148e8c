import { api, authJsonConfig, path } from '../../../core/service/http.ts'
import { logged } from '../../../core/service/quiet.ts'
import type { TableTone } from '../../../widgets/table/table-column.ts'
import { given, toPage, type ItemsPage } from '../api/items-page.ts'

export const STATUSES = ['NEW', 'INVESTIGATING', 'RESOLVED'] as const
export type FailureStatus = (typeof STATUSES)[number]
export const STATUS_TONES: Readonly<Record<FailureStatus, TableTone>> = {
  NEW: 'warning',
  INVESTIGATING: 'info',
  RESOLVED: 'success',
}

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

export interface FailureReport extends ReportHead {
  readonly events: readonly ClipFailure[]
}

const BASE = '/api/management/diagnostics/clip-failures'

const clipFailureDiagnosticsApi = {
  async listReports(status: FailureStatus | '', reason: string, page: number, size: number) {
    const query = { status: given(status), reason: given(reason), page, size }
    return toPage(await api.get<ItemsPage<FailureSummary>>(BASE, { ...authJsonConfig(), query }), page, size)
  },
  getReport: (reportId: string) =>
    logged(
      api.get<FailureReport>(`${BASE}${path`/${reportId}`}`, authJsonConfig()),
      'Failed to load clip failure report:',
    ),
  listReasons: () => api.get<readonly string[]>(`${BASE}/reasons`, authJsonConfig()),
  updateStatus: (reportId: string, status: FailureStatus) =>
    logged(
      api.patch<{ status: FailureStatus }>(`${BASE}${path`/${reportId}/status`}`, undefined, {
        ...authJsonConfig(),
        query: { status },
      }),
      'Failed to update clip failure report status:',
    ),
  exportMarkdown(reportId: string) {
    const headers = { ...authJsonConfig().headers, Accept: 'text/markdown' }
    return logged(
      api.get<string>(`${BASE}${path`/${reportId}/export`}`, { headers }),
      'Failed to export clip failure report:',
    )
  },
}

export const useClipFailureDiagnosticsApi = () => clipFailureDiagnosticsApi
