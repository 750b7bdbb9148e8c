/*
 * Loads one report by its id, and lets staff change its status or take it along as Markdown. A
 * change of status runs as a staff action and is put into the loaded report; the export has a flag
 * of its own, apart from `running`. The listeners connect this to the caller, which hears of
 * changes and of a failed load.
 */
import { ref } from 'vue'
import { useI18n } from 'vue-i18n'
import { saveFile } from '../../../core/save-file.ts'
import { useRead } from '../../../core/service/use-read.ts'
import { useKestovaToast } from '../../../core/toast/use-kestova-toast.ts'
import { useShare } from '../../../domain/share/use-share.ts'
import { onReadFailed } from '../frame/on-read-failed.ts'
import { useStaffActions } from '../frame/staff-actions.ts'
import { useClipFailureDiagnosticsApi, type FailureStatus } from './clip-failures-api.ts'

interface Listeners {
  /** Called when the status may have changed. */
  changed(): unknown
  /**
   * Called when the read passes into a failed status. Two failures with no other status between
   * them count as one.
   */
  unreadable(): void
}

/** A report, and the actions of staff. */
export function useFailureReport(reportId: string, { changed, unreadable }: Listeners) {
  const { t } = useI18n()
  const word = (key: string) => t(`pages.mgmt.clipFailures.${key}`)
  const toast = useKestovaToast()
  const { copyToClipboard } = useShare()
  const { getReport, updateStatus, exportMarkdown } = useClipFailureDiagnosticsApi()

  const report = useRead(() => getReport(reportId))
  onReadFailed(report, unreadable)

  // Loads the report and the caller's data side by side, as a status concerns both.
  const { running, run } = useStaffActions(() => Promise.all([report.load(), changed()]))

  const setStatus = (wanted: FailureStatus) =>
    run(
      wanted,
      async () => {
        const { status } = await updateStatus(reportId, wanted)
        // Takes the status from the answer and keeps the other fields, so the report needn't be
        // loaded again.
        if (report.data) report.put({ ...report.data, status })
        toast.showSuccess(word('statusUpdated'))
        // Awaited, so that the action doesn't end before the caller has taken in the change.
        await changed()
      },
      word('statusFailed'),
    )

  const isExporting = ref(false)
  async function copyExport() {
    isExporting.value = true
    try {
      const text = await exportMarkdown(reportId)
      // An empty export counts as failed. `finally` resets the flag after the early returns too.
      if (!text) return toast.showError(word('exportFailed'))
      if (await copyToClipboard(text)) return toast.showSuccess(word('exportCopied'))
      // If the text couldn't be copied, it is saved as a file instead, for report 7 as
      // `clip-failure-7.md`.
      saveFile(new Blob([text], { type: 'text/markdown' }), `clip-failure-${reportId}.md`)
      toast.showSuccess(word('exportDownloaded'))
    } catch {
      toast.showError(word('exportFailed'))
    } finally {
      isExporting.value = false
    }
  }

  return { report, running, setStatus, isExporting, copyExport }
}
