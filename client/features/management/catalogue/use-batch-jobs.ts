/*
 * Loads the batch jobs and the counts of waiting games when the section opens, and then polls the
 * jobs until it closes or a load fails. The service sends all jobs at once: `all` keeps them, and
 * `jobs` shows one page of them. Importing a job's results reloads both jobs and counts, and
 * `loadSoon` fetches the jobs shortly after a new one was submitted.
 */
import { useIntervalFn, useTimeoutFn } from '@vueuse/core'
import { computed, shallowRef, watch } from 'vue'
import { useI18n } from 'vue-i18n'
import { useNumberedList } from '../../../core/service/numbered-list.ts'
import { useRead } from '../../../core/service/use-read.ts'
import { useKestovaToast } from '../../../core/toast/use-kestova-toast.ts'
import type { BatchJob } from '../api/catalogue-api.ts'
import { pageIn } from '../api/items-page.ts'
import { useManagementApi } from '../api/management-api.ts'
import { useSectionOpened } from '../frame/section-opened.ts'
import { useStaffActions } from '../frame/staff-actions.ts'

const POLL_MS = 15_000
/** How long it takes until a new job is listed. */
const SUBMITTED_MS = 2000
/** The number of jobs on a page. */
const SHOWN = 3

/** The batch jobs, updated while the section is open, and how many games wait for the next ones. */
export function useBatchJobs() {
  const { t } = useI18n()
  const toast = useKestovaToast()
  const api = useManagementApi()
  const isOpen = useSectionOpened()

  // Kept apart from the page, so that `isAnyActive` also notices jobs on other pages.
  const all = shallowRef<readonly BatchJob[]>([])
  const jobs = useNumberedList<BatchJob>({
    async read(page, size) {
      const answer = await api.getBatchEnrichmentJobs()
      if (answer.status === 'ok') {
        all.value = answer.data.jobs
        // With 7 jobs, page 2 holds just the last one, since the slice runs from 6 to 9.
        return { status: 'ok', data: pageIn(all.value, page, size) }
      }
      // Stops asking a service that fails. `polling` is declared below, but this runs after an
      // `await`, when it exists.
      polling.pause()
      return answer
    },
    size: SHOWN,
  })
  const counts = useRead(api.getBatchEnrichmentPendingCounts, { isLazy: true })

  // Doesn't start by itself, as the watcher decides when to poll. It must be declared before the
  // watcher, which runs at once.
  const polling = useIntervalFn(jobs.load, POLL_MS, { immediate: false })
  // Calling it again restarts the wait, so several quick submissions lead to one load, 2 seconds
  // after the last.
  const { start: loadSoon } = useTimeoutFn(jobs.load, SUBMITTED_MS, { immediate: false })

  watch(
    isOpen,
    async (open) => {
      // Pausing first covers closing, and keeps the timer from firing during the load that follows
      // opening.
      polling.pause()
      if (!open) return
      // Counts that are loaded or on their way are kept on reopening. After a failure they are
      // requested again.
      const isCounted = counts.status === 'loading' || counts.status === 'ok'
      await Promise.all([jobs.load(), isCounted || counts.load()])
      // The section may have been closed during the load, so `isOpen` is checked again. Otherwise
      // polling would go on unseen.
      if (isOpen.value && jobs.status !== 'error') polling.resume()
    },
    { immediate: true },
  )

  const loadAll = () => Promise.all([jobs.load(), counts.refresh()])
  const { running: importing, run } = useStaffActions(loadAll)
  // The `batchId` identifies the action, which lets `importing` tell which job is busy.
  const importJob = ({ batchId, enrichmentType }: BatchJob) =>
    run(
      batchId,
      async () => {
        const { updated, errors } = await api.importBatchEnrichment(batchId, enrichmentType)
        toast.showSuccess(t('pages.mgmt.actionTriggers.jobs.importSuccess', { updated, errors }))
        await loadAll()
      },
      t('pages.mgmt.actionTriggers.jobs.importError'),
    )

  return {
    jobs,
    isAnyActive: computed(() => all.value.some(({ status }) => status === 'validating' || status === 'in_progress')),
    /** How many games wait for each type. */
    counts,
    loadSoon,
    /** The job whose results are being imported. */
    importing,
    importJob,
  }
}
export type BatchJobs = ReturnType<typeof useBatchJobs>
