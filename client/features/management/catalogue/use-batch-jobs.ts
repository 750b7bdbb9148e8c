import { useIntervalFn, useTimeoutFn } from '@vueuse/core'
import { readonly, ref, shallowRef, watch } from 'vue'
import { useI18n } from 'vue-i18n'
import { useKestovaToast } from '../../../core/toast/use-kestova-toast.ts'
import type { BatchJob } from '../api/catalogue-api.ts'
import { useManagementApi } from '../api/management-api.ts'
import { useSectionOpened } from '../frame/section-opened.ts'
import { useStaffActions } from '../frame/staff-actions.ts'

const POLL_MS = 15_000
/** A new job shows up a moment after it was submitted. */
const SUBMITTED_MS = 2000

/** The jobs that were handed out, followed while the section is open, and how many games wait for the next ones. */
export function useBatchJobs() {
  const { t } = useI18n()
  const toast = useKestovaToast()
  const api = useManagementApi()
  const isOpen = useSectionOpened()

  const jobs = shallowRef<readonly BatchJob[]>([])
  const status = ref<'loading' | 'done' | 'error'>('loading')
  const counts = shallowRef<Readonly<Record<string, number>>>({})
  const countsStatus = ref<'idle' | 'loading' | 'done' | 'error'>('idle')
  let question = 0

  async function load() {
    const mine = ++question
    status.value = 'loading'
    const answer = await api.getBatchEnrichmentJobs().catch(() => undefined)
    if (mine !== question) return
    if (answer?.jobs) jobs.value = answer.jobs
    else polling.pause()
    status.value = answer?.jobs ? 'done' : 'error'
  }

  async function loadCounts() {
    countsStatus.value = 'loading'
    const answer = await api.getBatchEnrichmentPendingCounts().catch(() => undefined)
    if (answer) counts.value = answer
    countsStatus.value = answer ? 'done' : 'error'
  }

  const loadAll = () => Promise.all([load(), loadCounts()])
  const polling = useIntervalFn(load, POLL_MS, { immediate: false })
  const { start: loadSoon } = useTimeoutFn(load, SUBMITTED_MS, { immediate: false })

  watch(
    isOpen,
    async (open) => {
      polling.pause()
      if (!open) return
      const isCounted = countsStatus.value === 'loading' || countsStatus.value === 'done'
      await (isCounted ? load() : loadAll())
      if (isOpen.value && status.value !== 'error') polling.resume()
    },
    { immediate: true },
  )

  const { running: importing, run } = useStaffActions(loadAll)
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
    status: readonly(status),
    counts,
    countsStatus: readonly(countsStatus),
    load,
    loadSoon,
    /** The job whose results are being brought in. */
    importing,
    importJob,
  }
}
export type BatchJobs = ReturnType<typeof useBatchJobs>
