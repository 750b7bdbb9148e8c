/*
 * Takes one clip from choosing a template to running work. `start` asks the host for the clip's
 * status, then either attaches to existing work or lets the player choose; the choice is planned,
 * and `apply` sends it and hands accepted work to the shared jobs. The shown phase and failure
 * prefer the job's values to the local ones. The asynchronous steps share the counter `action`, by
 * which an open dialog drops answers that a newer action has overtaken.
 */
import { computed, onScopeDispose, ref, shallowRef, watch } from 'vue'
import { useI18n } from 'vue-i18n'
import type { SoundsSkipped, StyleApply, StylePlan, StyleProblem } from '../../../../shared/bridge/overlays.ts'
import { getBridge } from '../../../core/build.ts'
import { useGuestGate } from '../../../core/session/guest-gate.ts'
import { useKestovaToast } from '../../../core/toast/use-kestova-toast.ts'
import { type StyleApplyJob, useStyleApplyJobs } from '../../../domain/style-packs/apply/apply-jobs.ts'
import type { StyledClip } from '../../../domain/style-packs/apply/apply-batch.ts'
import { changesClip } from '../choice/style-plans.ts'
import { usePlanning, useStyleChoice } from '../choice/style-choice.ts'

type ApplyProblem = Extract<StyleApply, { ok: false }>['reason']
type Failure = StyleProblem | ApplyProblem | NonNullable<StyleApplyJob['failure']> | 'plan-failed' | 'unavailable'

/**
 * Keeps the literal type of the reason, so a caught rejection can be handled like a refusal from
 * the host.
 */
const refused = <Reason extends Failure>(reason: Reason) => ({ ok: false, reason }) as const

/**
 * Applies a template to a clip. The work belongs to the clip's job, so the dialog can be closed and opened at any time.
 */
export function useApplyStyle({ clipId, clipName }: StyledClip) {
  const { t } = useI18n()
  const overlays = getBridge()?.overlays
  const jobs = useStyleApplyJobs()
  const choice = useStyleChoice()
  const state = ref<'loading' | 'choose' | 'failed'>('loading')
  const ownFailure = ref<Failure>('unavailable')
  const isApplying = ref(false)
  const isStartingOver = ref(false)
  const soundsSkipped = ref<SoundsSkipped>()
  const plan = shallowRef<StylePlan>()
  /** Increases with each action, so that late answers to earlier ones are ignored. */
  let action = 0
  // Closing increases `action` too, so this flag is what tells a closed dialog from an overtaken
  // answer.
  let isClosed = false
  onScopeDispose(() => {
    isClosed = true
    action++
  })

  const job = computed(() => jobs.jobs.get(clipId))
  // While a request is on its way there may be no job yet, so `isApplying` comes first; `state`
  // counts only without a job.
  const phase = computed(() => (isApplying.value ? 'rendering' : (job.value?.phase ?? state.value)))
  const failure = computed(() => job.value?.failure ?? ownFailure.value)

  function fail(reason: Failure) {
    ownFailure.value = reason
    state.value = 'failed'
    if (reason === 'not-signed-in') useGuestGate().requireAccount('style_packs')
  }

  let plannedPack = ''
  const planning = usePlanning(choice, async (isLatest) => {
    const style = choice.style()
    // If only a text has changed, the last plan is shown until the new one is ready.
    if (plannedPack !== style.packId) plan.value = undefined
    plannedPack = style.packId
    if (!overlays || !style.packId || phase.value !== 'choose') return
    // Planning reads the counter without increasing it: it cancels no action, but an action that
    // begins meanwhile makes its answer obsolete.
    const current = action
    const answer = await overlays.planStylePack({ clipId, ...style }).catch(() => refused('plan-failed'))
    if (!isLatest() || current !== action) return
    if (answer.ok) plan.value = answer
    else fail(answer.reason)
  })

  async function start() {
    const current = ++action
    // A failed status request becomes undefined, as does a missing bridge, and both end as
    // 'unavailable' below.
    const [status] = await Promise.all([overlays?.applyStatus(clipId).catch(() => undefined), choice.load()])
    if (current !== action) return
    if (!status || choice.failed.value) return fail('unavailable')
    if (job.value || status.expected !== null) {
      choice.packId.value = status.packId ?? ''
      if (!job.value) jobs.track(clipId, clipName, status, true)
      return
    }
    // Must be set before a template is chosen, because in any other phase planning returns without
    // asking the host.
    state.value = 'choose'
    await choice.chooseUsable()
  }

  async function apply() {
    if (!overlays || !canApply.value) return
    const current = ++action
    isApplying.value = true
    const result = await overlays.applyStylePack({ clipId, ...choice.style() }).catch(() => refused('enqueue-failed'))
    // An answer that arrives after closing still counts: the host may have accepted the work,
    // which then has to be tracked.
    if (current === action || isClosed) {
      if (result.ok) {
        soundsSkipped.value = result.soundsSkipped
        // `isApplying` stays true during this wait, so the phase does not fall back to 'choose'
        // before tracking has begun.
        await jobs.trackStarted(clipId, clipName, result.expected)
      } else if (isClosed) {
        useKestovaToast().showError(t('pages.captures.stylePacks.apply.ended.failedBody', { name: clipName }))
      } else fail(result.reason)
    }
    isApplying.value = false
  }

  async function chooseAgain() {
    action++
    state.value = 'choose'
    soundsSkipped.value = undefined
    if (choice.pack.value) await planning.run()
    else await choice.chooseUsable()
  }

  async function startOver() {
    const current = ++action
    // While this is set, the watcher below leaves the removal of the job to this method.
    isStartingOver.value = true
    await jobs.startOver(clipId).catch((error: unknown) => console.warn('[stylepacks] could not start over', error))
    isStartingOver.value = false
    if (current === action) await chooseAgain()
  }

  // Plans again when the host has lost the job. But not when the dialog closes, which also removes a finished job.
  watch(
    job,
    (now, before) => {
      if (!now && before && !isStartingOver.value && state.value !== 'failed') void chooseAgain()
    },
    { flush: 'post' },
  )

  const canApply = computed(
    () =>
      phase.value === 'choose' &&
      planning.isSettled.value &&
      plan.value !== undefined &&
      changesClip(plan.value) &&
      plan.value.missingImages === 0 &&
      choice.isUsable.value &&
      !choice.checking.value,
  )

  void start()
  return {
    choice,
    job,
    phase,
    failure,
    plan,
    isPlanning: planning.isPlanning,
    isApplying,
    isStartingOver,
    soundsSkipped,
    canApply,
    apply,
    startOver,
  }
}
