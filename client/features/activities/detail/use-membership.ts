import { computed, ref, shallowRef } from 'vue'
import { useI18n } from 'vue-i18n'
import { useFormDraft } from '../../../core/navigation/form-draft.ts'
import { isSignedOut } from '../../../core/service/http.ts'
import { isAnswerLost, retryOnceWhenLost } from '../../../core/service/quiet.ts'
import { useBegun } from '../../../core/session/begun.ts'
import { useRequireAuth } from '../../../core/session/require-auth.ts'
import { useKestovaToast } from '../../../core/toast/use-kestova-toast.ts'
import { useActivitiesApi, type Application } from '../../../domain/activities/activities-api.ts'
import { activityEvents } from '../../../domain/activities/activity-events.ts'
import type { Activity, ActivityQuestion, MembershipStatus } from '../../../domain/activities/activity.ts'
import { keepFocus } from '../../../widgets/overlay/focus-moves.ts'
import type { ActivityDetail } from './use-activity-detail.ts'
import { wayInto } from './way-in.ts'

export interface Answer extends ActivityQuestion {
  answer: string
}

/** Joining an activity, applying for it, and leaving it. */
export function useMembership(activity: () => Activity, detail: ActivityDetail, address: string) {
  const { t } = useI18n()
  const word = (key: string) => t(`pages.activities.detail.${key}`)
  const api = useActivitiesApi()
  const toast = useKestovaToast()
  const requireAuth = useRequireAuth()

  const work = shallowRef<Promise<void>>()
  const isBusy = computed(() => work.value !== undefined)
  /** The answers in the open application. */
  const answers = ref<Answer[]>()
  const isUnanswered = ref(false)

  /** The reason why the viewer can't join, as far as it is known. */
  const refusal = () => wayInto(detail.data ?? activity(), true).refusal
  const isWritten = () => !!answers.value?.some(({ answer }) => answer.trim())
  const guard = useFormDraft({
    isDirty: () => !activity().viewerStatus && !refusal() && isWritten(),
    saving: () => answers.value && work.value,
    forget: () => begun.forget(),
  })
  const begun = useBegun(`application ${activity().id}`, () =>
    isWritten() ? answers.value?.map(({ answer }) => answer) : undefined,
  )

  /** Shows the new status even if the activity can't be loaded again. */
  function take(viewerStatus: MembershipStatus | null) {
    detail.put({ ...activity(), viewerStatus })
    return detail.refresh()
  }
  async function enter(id: string, application?: Application) {
    const { status } = await retryOnceWhenLost(() => api.joinActivity(id, application))
    await take(status)
    return status
  }

  /** Loads the activity again even after a failure, as a change there may be the reason. */
  async function attempt(deed: () => Promise<string>, reason: () => string | undefined) {
    try {
      toast.showSuccess(word(await deed()))
    } catch (error) {
      const shown = detail.refresh()
      if (!isAnswerLost(error)) await shown
      if (!isSignedOut(error)) toast.showError(word(reason() ?? 'actionError'))
      await shown
    }
    work.value = undefined
  }
  async function act(deed: () => Promise<string>, reason: () => string | undefined = () => undefined) {
    if (!work.value) await keepFocus(() => (work.value = attempt(deed, reason)))
  }

  function submit() {
    const given = (answers.value ?? []).map(({ id, answer }) => ({ questionId: id, answer: answer.trim() }))
    isUnanswered.value = given.some(({ answer }) => answer === '')
    if (isUnanswered.value) return undefined
    const applied = activity()
    return act(async () => {
      await enter(applied.id, { answers: given })
      activityEvents.applicationSubmitted(applied, given.length)
      answers.value = undefined
      return 'appliedToast'
    }, refusal)
  }

  return {
    isBusy,
    guard,
    answers,
    problem: computed(() => (isUnanswered.value ? word('answersRequired') : undefined)),
    submit,

    join() {
      if (!requireAuth(address)) return undefined
      const joined = activity()
      activityEvents.joinClicked(joined)
      return act(async () => {
        if ((await enter(joined.id)) === 'QUEUED') return 'queuedToast'
        activityEvents.joined(joined)
        return 'joinedToast'
      }, refusal)
    },

    /** Opens the host's questions, if there are any. */
    apply() {
      if (!requireAuth(address)) return undefined
      activityEvents.applyStarted(activity())
      isUnanswered.value = false
      const left = begun.take()
      answers.value = activity().questions.map((question, index) => ({ ...question, answer: left?.[index] ?? '' }))
      return answers.value.length === 0 ? submit() : undefined
    },
    answer(to: Answer, text: string) {
      to.answer = text
      isUnanswered.value = false
    },
    cancel: () => guard.leave(() => (answers.value = undefined)),

    /** Also withdraws an application, or leaves the queue. */
    leave() {
      const { id, viewerStatus } = activity()
      return act(async () => {
        await api.leaveActivity(id)
        await take(null)
        if (viewerStatus === 'QUEUED') return 'leftQueueToast'
        return viewerStatus === 'PENDING' ? 'withdrawnToast' : 'leftToast'
      })
    },
  }
}
export type Membership = ReturnType<typeof useMembership>
