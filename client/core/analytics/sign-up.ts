/*
 * Reports a new registration as a single analytics event. What was stored about the visitor's
 * source is read first, joined with the survey's answers and the sign-in provider, and sent. The
 * web visitor is linked after that, and the stored source is dropped last, once nothing needs it
 * any more.
 */
import { forgetHandOver, readSignUpSource } from './acquisition.ts'
import { aliasVisitor, authProviderOf, captureEvent } from './analytics.ts'

export type SurveyOption =
  | 'discord'
  | 'reddit'
  | 'instagram'
  | 'facebook'
  | 'tiktok'
  | 'youtube'
  | 'google'
  | 'friend'
  | 'other'

export interface SignUp {
  accountId: string
  /** What the new player answered to "How did you find us?". */
  survey?: SurveyOption | undefined
  surveyOther?: string | undefined
}

/** Counts a new player, with the way that led here. */
export function trackSignUp({ accountId, survey, surveyOther }: SignUp) {
  const { acquisition, webId, bridge } = readSignUpSource()
  // Leaves `ref` out of everything that is sent. Each other key gets a prefix, so `x` goes out as
  // `initial_x`.
  const { ref: _code, ...campaign } = acquisition
  const provider = authProviderOf(accountId)
  const initial = Object.fromEntries(Object.entries(campaign).map(([key, value]) => [`initial_${key}`, value]))
  // An answer of blanks only, such as "  ", trims to an empty text and so counts as not given.
  const answers = { acquisition_survey: survey, acquisition_survey_other: surveyOther?.trim() || undefined }
  captureEvent('user_signed_up', {
    ...initial,
    ...answers,
    auth_provider: provider,
    acquisition_bridge: bridge,
    linked_web_visitor: webId !== undefined,
    $set_once: { ...initial, ...answers, signup_provider: provider },
  })
  if (webId) aliasVisitor(webId)
  forgetHandOver()
}
