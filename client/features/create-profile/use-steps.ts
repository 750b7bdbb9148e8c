/*
 * Keeps track of the step a player is on, whether it may be left, and when the profile is saved.
 * `next` runs the check that belongs to the current step, which refuses, moves on through
 * `complete` or ends in `finish`. That one saves, then either calls `onDone` or shows a place
 * after the last step. The step number lives in the profile, so whoever holds that object shares
 * it. Views, completions and failures are reported to analytics on the way.
 */
import { useEventListener } from '@vueuse/core'
import { computed, reactive, ref, toRef } from 'vue'
import { useI18n } from 'vue-i18n'
import { onboardingEvents } from '../../core/analytics/onboarding.ts'
import { forgetTypedCode, storeReferralCode } from '../../core/analytics/referral.ts'
import { scrollMotion } from '../../core/screen/motion.ts'
import { failureText, httpStatusOf } from '../../core/service/http.ts'
import { useAuthenticationStore } from '../../core/session/auth-store.ts'
import { useKestovaToast } from '../../core/toast/use-kestova-toast.ts'
import { isValidAccountEmail } from '../../domain/account/account-email.ts'
import type { Mode, NewProfile } from './new-profile.ts'
import { useProfileSaving } from './save-profile.ts'

const STEPS = ['identity', 'about', 'notifications', 'referral'] as const

/**
 * Checks the referral code. Returns the code, undefined if there is none, or "refused" if the player has to correct it.
 */
type ConfirmReferral = () => Promise<string | undefined | 'refused'>

const since = (time: number) => Math.round(performance.now() - time)

interface Options {
  readonly mode: Mode
  /** Whether the new player gets suggestions at the end. */
  hasShowcase(): boolean
  /** Called after the last step. */
  onDone(): void
}

/** Leads a new player through the steps, which are counted from 1, and records where they go back. */
export function useSteps(profile: NewProfile, { mode, hasShowcase, onDone }: Options) {
  const { t } = useI18n()
  const toast = useKestovaToast()
  const session = useAuthenticationStore()
  const save = useProfileSaving(profile)
  const accountId = session.authenticatedAccount?.accountId ?? ''

  // Update mode has no referral step. It is the last entry, so leaving it out gives 3 steps
  // instead of 4 and moves no other.
  const count = mode === 'create' ? STEPS.length : STEPS.length - 1
  const step = toRef(profile, 'step')
  // The profile may bring a step that this mode doesn't have: 4 becomes 3 in update mode.
  step.value = Math.min(step.value, count)
  const isSaving = ref(false)
  /** Increases each time the button is pressed too early, which starts its animation. */
  const refusals = ref(0)
  const confirmReferral = ref<ConfirmReferral>()

  const openedAt = performance.now()
  let shownAt = openedAt

  function show(next: number) {
    step.value = next
    shownAt = performance.now()
    onboardingEvents.stepViewed(next)
    window.scrollTo({ top: 0, behavior: scrollMotion() })
  }
  // Reports first, because `show` replaces both the step number and the start time that the report
  // needs.
  function complete(isSkipped = false) {
    onboardingEvents.stepCompleted(step.value, since(shownAt), isSkipped)
    show(step.value + 1)
  }
  // A reason of `false` means that the field is fine, so it isn't reported. An empty record
  // reports nothing and only starts the animation.
  function refuse(problems: Readonly<Record<string, string | false>>) {
    for (const [field, reason] of Object.entries(problems)) {
      if (reason) onboardingEvents.validationFailed(field, reason)
    }
    refusals.value++
  }

  onboardingEvents.started(mode, accountId)
  onboardingEvents.stepViewed(step.value)

  let isAbandoned = false
  function abandon(via: 'closed' | 'logout') {
    // Leaving during a save or after the last step doesn't count as giving up. `isSaving` also
    // stays true once `onDone` was called, which covers the page closing after a success. The flag
    // prevents a second report when a logout is followed by `pagehide`.
    if (isAbandoned || isSaving.value || step.value > count) return
    isAbandoned = true
    onboardingEvents.abandoned(step.value, via, since(openedAt))
  }
  useEventListener(window, 'pagehide', () => abandon('closed'))

  function tellFailure(error: unknown) {
    const status = httpStatusOf(error)
    // When creating, a conflict is taken to mean the name, so the player is sent back to step 1,
    // where it is entered. In update mode, it is told like other failures.
    if (status === 409 && mode === 'create') {
      onboardingEvents.submitFailed('name_taken')
      profile.name.markTaken()
      profile.touched.name = true
      show(1)
      return
    }
    console.error('Failed to save profile:', failureText(error))
    onboardingEvents.submitFailed(status ? `http_${status}` : 'network')
    toast.showError(t('pages.userCreate.error'))
  }

  function countCompletion() {
    const { picture, fields, survey, hasReferralCode } = profile
    onboardingEvents.completed(
      since(openedAt),
      { accountId, survey: survey?.option, surveyOther: survey?.otherText },
      {
        picture: picture !== undefined,
        bio: fields.bio.trim() !== '',
        pronouns: fields.pronouns !== null,
        referralCode: hasReferralCode,
      },
    )
  }

  async function finish(isSkipped = false) {
    if (isSaving.value) return
    // Measured before the request, so that the time of the step doesn't include the saving.
    const elapsed = since(shownAt)
    isSaving.value = true
    try {
      await save()
    } catch (error) {
      isSaving.value = false
      tellFailure(error)
      return
    }
    // Reached only after a successful save. A failed one returns above, so the form isn't
    // forgotten and can be sent again.
    profile.forget()
    onboardingEvents.stepCompleted(step.value, elapsed, isSkipped)
    if (mode === 'update') toast.showSuccess(t('pages.userCreate.updateSuccess'))
    else countCompletion()
    if (mode === 'update' || !hasShowcase()) return onDone() // the page stays covered until the player leaves it
    isSaving.value = false
    // One more than the last step, 5 when creating, is what makes `isDone` true.
    show(count + 1)
  }

  function leaveIdentity() {
    const { name, birth, touched } = profile
    if (profile.isNameFine && birth.kind === 'ok') return complete()
    Object.assign(touched, { name: true, birthday: true })
    // With a fine name and a bad birthday, `displayName` is false and only `birthDate` is
    // reported.
    refuse({ displayName: !profile.isNameFine && name.check.kind, birthDate: birth.kind !== 'ok' && birth.kind })
  }

  function leaveNotifications() {
    const email = profile.fields.email.trim()
    // The address is optional: an empty one passes, and a typed one is only checked if the form
    // asks for it.
    if (profile.asksForEmail && email && !isValidAccountEmail(email)) {
      profile.touched.email = true
      refuse({ email: 'format' })
    } else if (mode === 'update') void finish()
    else complete()
  }

  async function leaveReferral() {
    // As long as nobody has set `confirmReferral`, this gives undefined, which counts as having no
    // code.
    const code = await confirmReferral.value?.()
    if (code === 'refused') return refuse({})
    forgetTypedCode() // of a try that failed
    if (code) storeReferralCode(code, { isTyped: true })
    profile.hasReferralCode = code !== undefined
    await finish()
  }

  // In the order of `STEPS`, as the step number picks the entry. Update mode doesn't get to the
  // fourth, because `leaveNotifications` finishes there. Past the end, `next` finds no entry and
  // does nothing.
  const leaveStep = [leaveIdentity, () => complete(), leaveNotifications, leaveReferral]

  return reactive({
    step,
    count,
    name: computed(() => STEPS[step.value - 1] ?? 'identity'),
    isDone: computed(() => step.value > count),
    isSaving,
    refusals,
    confirmReferral,
    next: () => void leaveStep[step.value - 1]?.(),
    // Skips the checks of the step, but on the last one the profile is still saved.
    skip: () => (step.value === count ? void finish(true) : complete(true)),
    back() {
      onboardingEvents.stepBack(step.value, since(shownAt))
      show(step.value - 1)
    },
    logOut() {
      abandon('logout')
      void session.logout()
    },
  })
}
export type Steps = ReturnType<typeof useSteps>
