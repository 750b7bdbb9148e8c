/*
 * Holds the form state of the job editor, from loading or restoring a draft to saving it. The
 * fields are what the author edits, and stored is the version they are compared with; the
 * difference decides whether the draft is dirty and what an update sends. Before an update the job
 * is fetched again, and if it has changed, the save stops with a warning. Unsaved work is handed
 * to begun, from which resume takes it back.
 */
import { computed, onScopeDispose, reactive, ref } from 'vue'
import { useI18n } from 'vue-i18n'
import { retryOnceWhenLost } from '../../../core/service/quiet.ts'
import { takeOver, theirsBeside } from '../../../core/service/take-over.ts'
import { makeOnce } from '../../../core/session/attempts.ts'
import { useBegun } from '../../../core/session/begun.ts'
import { today } from '../../../core/time/day.ts'
import { useKestovaToast } from '../../../core/toast/use-kestova-toast.ts'
import { useCareersApi } from '../../../domain/careers/careers-api.ts'
import type { JobPosting } from '../../../domain/careers/job.ts'

/**
 * A missing salary becomes an empty text, so that it can be edited and compared like the other
 * fields. store turns it back into null.
 */
const fieldsOf = ({ title, description, status, salary, postDate }: Omit<JobPosting, 'id'>) => ({
  title,
  description,
  status,
  salary: salary ?? '',
  postDate,
})

/** The draft of a new or existing job. `done` leaves the editor. */
export function useJobDraft(jobId: string | undefined, done: () => unknown) {
  const { t } = useI18n()
  const toast = useKestovaToast()
  const { getJobPosting, createJobPosting, updateJobPosting } = useCareersApi()

  const fields = reactive(fieldsOf({ title: '', description: '', status: 'OPEN', salary: '', postDate: today() }))
  // A copy, so that typing into the fields does not change the version they are compared with.
  const stored = ref({ ...fields })
  const theirs = ref<Partial<typeof fields>>({})
  const state = ref<'loading' | 'editing' | 'saving'>(jobId ? 'loading' : 'editing')

  /** After the author has left the page, nothing here may navigate any more. */
  let isGone = false
  onScopeDispose(() => (isGone = true))

  async function load(id: string) {
    try {
      Object.assign(fields, fieldsOf(await getJobPosting(id)))
      stored.value = { ...fields }
      resume()
      state.value = 'editing'
    } catch {
      // A failed load that ends after the page was left shows no message and does not navigate.
      if (isGone) return
      toast.showError(t('pages.careers.mgmt.loadError'))
      void done()
    }
  }

  const canSave = computed(
    () => state.value === 'editing' && !!fields.title.trim() && !!fields.description.trim() && !!fields.postDate,
  )

  const changed = computed(() =>
    (Object.keys(fields) as (keyof typeof fields)[]).filter((name) => fields[name] !== stored.value[name]),
  )

  /** Whether somebody else has changed the job meanwhile. Nobody may overwrite changes that they haven't seen. */
  async function hasChanged(id: string): Promise<boolean> {
    const current = fieldsOf(await getJobPosting(id))
    const known = stored.value
    // Replaced even when the save is about to stop, so the next attempt is compared with the
    // version just fetched and not with the old one.
    stored.value = current
    const isChanged = takeOver(fields, known, current)
    if (isChanged) theirs.value = theirsBeside(fields, known, current)
    return isChanged
  }

  async function store(): Promise<void> {
    // Returning here leaves the editor open with the merged fields, so the author can look at them
    // and save again.
    if (jobId && (await hasChanged(jobId))) return toast.showWarning(t('toast.changedMeanwhile'))
    const posting = { ...fields, title: fields.title.trim(), salary: fields.salary.trim() || null }
    // The names come from the comparison with stored, the values from the trimmed posting. If only
    // the salary went from empty to "$1 ", the result is { salary: "$1" }.
    const changes = Object.fromEntries(changed.value.map((name) => [name, posting[name]]))
    // Taken before the request, so that anything typed while it runs still differs from stored
    // afterwards and counts as unsaved.
    const sent = { ...fields }
    await (jobId
      ? retryOnceWhenLost(() => updateJobPosting(jobId, changes))
      : begun.post((key) => makeOnce(`job ${key}`, posting, createJobPosting, updateJobPosting)))
    stored.value = sent
    toast.showSuccess(t(`pages.careers.mgmt.${jobId ? 'update' : 'create'}Success`))
    if (!isGone) void done()
  }

  async function save() {
    if (!canSave.value) return
    // Makes canSave false, so a second submit during the request does nothing.
    state.value = 'saving'
    await store().catch(() => toast.showError(t('pages.careers.mgmt.saveError')))
    state.value = 'editing'
  }

  // While loading, the fields are still the blank defaults and must not be kept as a draft.
  const isDirty = computed(() => state.value !== 'loading' && changed.value.length > 0)
  const begun = useBegun(jobId ? `job.${jobId}` : 'job', () =>
    isDirty.value ? { fields: { ...fields }, stored: stored.value } : undefined,
  )
  /** Restores the draft. Later changes of the stored posting are merged when it is saved. */
  function resume() {
    const left = begun.take()
    if (!left) return
    // The old comparison version has to return together with the fields. Against the freshly
    // loaded job, a title that somebody else changed meanwhile would look like an edit of this
    // author and be written back.
    stored.value = left.stored
    Object.assign(fields, left.fields)
  }
  // Has to stay below the declaration of begun, which resume reads.
  if (jobId) void load(jobId)
  else resume()

  return { fields, theirs, state, isDirty, canSave, save, giveUp: begun.forget }
}
