import { useI18n } from 'vue-i18n'
import type { TableTone } from '../../../widgets/table/table-column.ts'
import type { ContentReport, ReportStatus } from './moderation-api.ts'

export const REPORT_TONES: Readonly<Record<ReportStatus, TableTone>> = {
  OPEN: 'warning',
  REVIEWING: 'info',
  RESOLVED: 'success',
  DISMISSED: 'muted',
}

/** The texts for reports, also in the dialogs. */
export function useReportWords() {
  const { t } = useI18n()
  const word = (key: string, values = {}) => t(`pages.mgmt.moderationReview.${key}`, values)
  return {
    word,
    reporterOf: ({ reportingUser, reporterHashPrefix: prefix }: ContentReport) =>
      reportingUser?.displayName || (prefix ? word('guestReporter', { prefix }) : '—'),
  }
}
