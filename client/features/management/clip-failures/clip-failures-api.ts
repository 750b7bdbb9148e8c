/*
 * Calls the service's routes for clip failure reports: a filtered list by page, one report, the
 * reasons, a change of status and an export as text. The lists and the report go through
 * `readResult`, the change and the export through `logged`, each with its own message for a
 * failure.
 */
import type { FailureStatus } from '../../../../shared/service/management/clip-failures.ts'
import { ask } from '../../../core/service/ask.ts'
import { logged, readResult } from '../../../core/service/quiet.ts'
import type { TableTone } from '../../../widgets/table/table-column.ts'
import { given, toPage } from '../api/items-page.ts'

export type { ClipFailure, FailureStatus, FailureSummary } from '../../../../shared/service/management/clip-failures.ts'

/**
 * As a complete record, this stops compiling when a status is added without a tone.
 */
export const STATUS_TONES: Readonly<Record<FailureStatus, TableTone>> = {
  NEW: 'warning',
  INVESTIGATING: 'info',
  RESOLVED: 'success',
}
/**
 * `satisfies` rejects a word that isn't a status but, unlike the record above, doesn't notice one
 * that is left out.
 */
export const STATUSES = ['NEW', 'INVESTIGATING', 'RESOLVED'] as const satisfies readonly FailureStatus[]

const clipFailureDiagnosticsApi = {
  // Pages count from 0. `toPage` runs inside the promise given to `readResult`, so an error thrown
  // while converting the answer is treated like a failed request.
  listReports: (status: FailureStatus | '', reason: string, page: number, size: number) =>
    readResult(
      ask(
        'GET /api/management/diagnostics/clip-failures',
        { query: { status: given(status), reason: given(reason), page, size } },
        { needs: { items: [{ reportId: '' }] } },
      ).then((answer) => toPage(answer, page, size)),
      'Failed to list clip failure reports:',
    ),
  getReport: (reportId: string) =>
    readResult(
      ask(
        'GET /api/management/diagnostics/clip-failures/:reportId',
        { reportId },
        { needs: { events: [{ eventId: '' }] } },
      ),
      'Failed to load clip failure report:',
    ),
  listReasons: () =>
    readResult(
      ask('GET /api/management/diagnostics/clip-failures/reasons', {}, { needs: [''] }),
      'Failed to load clip failure reasons:',
    ),
  // The new status travels in the query. `needs` names the status in the answer because the caller
  // shows that one, not the one it asked for.
  updateStatus: (reportId: string, status: FailureStatus) =>
    logged(
      ask(
        'PATCH /api/management/diagnostics/clip-failures/:reportId/status',
        { reportId, query: { status } },
        { needs: { status: '' } },
      ),
      'Failed to update clip failure report status:',
    ),
  // The blob is decoded as UTF-8 within the logged chain, so a failure to read it is reported like
  // a failed request.
  exportMarkdown: (reportId: string) =>
    logged(
      ask(
        'GET /api/management/diagnostics/clip-failures/:reportId/export',
        { reportId },
        { responseType: 'blob', accept: 'text/markdown' },
      ).then((file) => file.text()),
      'Failed to export clip failure report:',
    ),
}

/** Calls that only read return a result with a status; all others reject. */
export const useClipFailureDiagnosticsApi = () => clipFailureDiagnosticsApi
