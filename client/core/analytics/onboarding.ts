/*
 * Reports a new player's way through the profile steps as analytics events, from the start to
 * completion or giving up. Callers pass step numbers and elapsed times; nothing is remembered here
 * between calls. Completion also hands the sign-up on to trackSignUp.
 */
import { authProviderOf, captureEvent } from './analytics.ts'
import { trackSignUp, type SignUp } from './sign-up.ts'

/**
 * The order gives the numbers: 1 is "identity" and 5 is "done". A number outside the list is
 * reported as its digits, so 6 becomes "6".
 */
const STEPS = ['identity', 'about', 'notifications', 'referral', 'done']
const PHONE = '(max-width: 767px)'

/** Steps count from 1. */
const nameOf = (step: number) => STEPS[step - 1] ?? String(step)

/**
 * Tells only whether a field was filled, so what the player wrote stays out of the event.
 */
export interface FilledFields {
  picture: boolean
  bio: boolean
  pronouns: boolean
  referralCode: boolean
}

/** Counts how new players get on with making their profile, and where they give up. */
export const onboardingEvents = {
  started: (mode: 'create' | 'update', accountId: string) =>
    captureEvent('onboarding_started', {
      mode,
      device: matchMedia(PHONE).matches ? 'mobile' : 'desktop',
      referrer: document.referrer || null,
      auth_provider: authProviderOf(accountId),
    }),
  stepViewed: (step: number) => captureEvent('onboarding_step_viewed', { step: nameOf(step) }),
  stepCompleted: (step: number, elapsedMs: number, skipped = false) =>
    captureEvent('onboarding_step_completed', { step: nameOf(step), ms_on_step: elapsedMs, skipped }),
  stepBack: (step: number, elapsedMs: number) =>
    captureEvent('onboarding_step_back', { from_step: nameOf(step), ms_on_step: elapsedMs }),
  validationFailed: (field: string, reason: string) => captureEvent('validation_failed', { field, reason }),
  submitFailed: (reason: string) => captureEvent('onboarding_submit_failed', { reason }),
  // A closing page may not live until the client's timer fires, so this event leaves at once.
  // After a logout it can wait for the next batch.
  abandoned: (step: number, via: 'closed' | 'logout', totalMs: number) =>
    captureEvent('onboarding_abandoned', { step: nameOf(step), via, total_ms: totalMs }, { beacon: via === 'closed' }),
  showcaseChosen: (choice: string) => captureEvent('onboarding_showcase_chosen', { choice }),
  // Any survey other than undefined counts as answered.
  completed(totalMs: number, signUp: SignUp, filled: FilledFields) {
    captureEvent('onboarding_completed', {
      total_ms: totalMs,
      auth_provider: authProviderOf(signUp.accountId),
      has_picture: filled.picture,
      has_bio: filled.bio,
      has_pronouns: filled.pronouns,
      entered_referral_code: filled.referralCode,
      answered_survey: signUp.survey !== undefined,
    })
    trackSignUp(signUp)
  },
}
