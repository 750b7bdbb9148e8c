import { captureEvent } from '../../core/analytics/analytics.ts'
import { ask } from '../../core/service/ask.ts'
import { httpStatusOf, isRateLimited } from '../../core/service/http.ts'
import { retryOnceWhenLost, unlessDone, unlessGone } from '../../core/service/quiet.ts'

type SubmitFailure = 'rate_limited' | 'invalid' | 'error'
export type ConfirmFailure = 'invalid' | 'expired' | 'error'

export const MAX_EMAIL_LENGTH = 320
const EMAIL = /^[^\s@]+@[^\s@.][^\s@]*\.[^\s@]*[^\s@.]$/

export const isValidAccountEmail = (email: string) => email.length <= MAX_EMAIL_LENGTH && EMAIL.test(email)

export function emailSubmitErrorKind(error: unknown): SubmitFailure {
  if (isRateLimited(error)) return 'rate_limited'
  return httpStatusOf(error) === 400 ? 'invalid' : 'error'
}

const confirmFailures: Readonly<Record<number, ConfirmFailure>> = { 404: 'invalid', 410: 'expired' }

export const useAccountEmailApi = () => ({
  getStatus: () => ask('GET /api/users/me/email', {}, { needs: {} }),
  requestConfirmation: (email: string) => ask('PATCH /api/users/me/email', { body: { email } }, { needs: {} }),
  /** Works for visitors, too: the mail may be read on another machine. */
  confirm: (token: string) => ask('POST /api/users/email/confirm', { body: { token } }),
})

/** Has a link sent to the address, and counts it. Fails as the service does. */
export async function requestEmailLink(email: string, source: 'account' | 'onboarding', resend = false) {
  const { getStatus, requestConfirmation } = useAccountEmailApi()
  /**
   * Sending the link again to the same address leaves no trace in the record, so it can't be found out whether a lost
   * call was carried out.
   */
  async function findSent() {
    const status = resend ? undefined : await getStatus()
    return status?.pendingEmail === email ? status : undefined
  }
  try {
    const status = await unlessDone(requestConfirmation(email), findSent)
    captureEvent('account_email_submitted', { source, resend })
    return status
  } catch (error) {
    captureEvent('account_email_submit_failed', { source, reason: emailSubmitErrorKind(error) })
    throw error
  }
}

async function send(token: string): Promise<'confirmed' | ConfirmFailure> {
  if (!token) return 'invalid'
  const confirm = () => useAccountEmailApi().confirm(token)
  let isAgain = false
  try {
    await retryOnceWhenLost(() => {
      // The first attempt may have used the link, and only its answer was lost. Then a 404 counts as success.
      const call = isAgain ? unlessGone(confirm()) : confirm()
      isAgain = true
      return call
    })
    return 'confirmed'
  } catch (error) {
    return confirmFailures[httpStatusOf(error) ?? 0] ?? 'error'
  }
}

/** Confirms an address by the token of the link in the mail. */
export async function confirmEmail(token: string) {
  const outcome = await send(token)
  if (outcome === 'confirmed') captureEvent('account_email_confirmed')
  else captureEvent('account_email_confirm_failed', { reason: outcome })
  return outcome
}
