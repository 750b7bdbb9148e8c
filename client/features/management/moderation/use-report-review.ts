import { until } from '@vueuse/core'
import { computed, ref } from 'vue'
import { httpStatusOf } from '../../../core/service/http.ts'
import { settled } from '../../../core/service/quiet.ts'
import { useRead } from '../../../core/service/use-read.ts'
import { useKestovaToast } from '../../../core/toast/use-kestova-toast.ts'
import { askFirst } from '../frame/questions.ts'
import { useStaffActions } from '../frame/staff-actions.ts'
import { type ReportAction, type Sanction, useModerationApi } from './moderation-api.ts'
import { useReportWords } from './report-words.ts'

interface ReviewEnds {
  /** Called when the report has a new status. */
  decided(): void
  /** Called if it isn't known whether the report has a new status. */
  unsure(): unknown
  unreadable(): void
}

/** Can't be taken down. Staff act on the author instead. */
const STAYING = new Set(['USER_PROFILE', 'TEAM'])

/** A report with its content, and the actions of staff. */
export function useReportReview(reportId: string, ends: ReviewEnds) {
  const { word } = useReportWords()
  const toast = useKestovaToast()
  const { getReportDetail, applyReportAction, sanctionUser } = useModerationApi()

  const read = useRead(() => settled(getReportDetail(reportId)))
  const detail = computed(() => read.data)
  void until(() => read.status)
    .not.toBe('loading')
    .then(() => detail.value ?? ends.unreadable())
  const note = ref('')
  /** What the author was sent with a sanction. It stays in its field, as it may go with the decision, too. */
  const sentNote = ref<string | null>(null)

  const author = computed(() => {
    const { reportedPost, reportedComment, reportedContentSummary: summary } = detail.value ?? {}
    const { authorUserId: userId, authorDisplayName: displayName } = summary ?? {}
    return (
      reportedPost?.author ?? reportedComment?.author ?? (userId && displayName ? { userId, displayName } : undefined)
    )
  })

  const { running, run } = useStaffActions(() => Promise.all([read.load(), ends.unsure()]))
  const writtenNote = () => note.value.trim() || null

  async function decide(status: ReportAction['status'], { removeContent = false } = {}) {
    if (!detail.value) return
    const { report, contentDeleted } = detail.value
    const action = { status, removeContent, note: writtenNote() }
    const name = removeContent ? 'remove' : status
    const change = () => applyReportAction(reportId, action, { status: report.status, contentDeleted })
    /** The report has been read anew by then. */
    function failureOf(error: unknown) {
      if (httpStatusOf(error) !== 409) return word('actionError')
      const now = detail.value
      const isOnlyGone = now?.contentDeleted && !contentDeleted && now.report.status === report.status
      return word(isOnlyGone ? 'contentUnavailable' : 'decidedMeanwhile')
    }
    if (!(await run(name, change, failureOf))) return
    toast.showSuccess(word('actionSuccess'))
    ends.decided()
  }

  async function sanction(action: Sanction['action'], durationDays: number | null) {
    const { userId, displayName: name } = author.value ?? {}
    if (!userId) return
    const reason = writtenNote()
    const change = () => sanctionUser(userId, { action, durationDays, reason })
    if (!(await run(action, change, word('sanctionError')))) return
    sentNote.value = reason
    toast.showSuccess(word('sanctionSuccess', { name }))
  }

  return {
    read,
    detail,
    author,
    note,
    hasUnsentNote: () => writtenNote() !== null && writtenNote() !== sentNote.value,
    running,
    decide,
    canRemove: computed(() => !STAYING.has(detail.value?.report.targetType ?? '')),
    askToRemove: () =>
      askFirst({
        title: word('confirm.removeTitle'),
        message: word('confirm.removeMessage'),
        severity: 'error',
        confirmLabel: word(`removeContentLabel.${detail.value?.report.targetType}`),
        run: () => decide('RESOLVED', { removeContent: true }),
      }),
    sanction,
  }
}
