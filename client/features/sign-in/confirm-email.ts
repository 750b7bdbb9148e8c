/*
 * Sends the token of a confirmation link to the service and reduces the result to a single
 * outcome, which is both recorded and returned. A failed request becomes an outcome too, instead
 * of an exception.
 */
import { captureEvent } from '../../core/analytics/analytics.ts'
import { api, httpStatusOf } from '../../core/service/http.ts'

export type ConfirmFailure = 'invalid' | 'expired' | 'error'

const failures: Readonly<Record<number, ConfirmFailure>> = { 404: 'invalid', 410: 'expired' }

async function send(token: string): Promise<'confirmed' | ConfirmFailure> {
  if (!token) return 'invalid'
  try {
    await api.post('/api/users/email/confirm', { token })
    return 'confirmed'
  } catch (error) {
    // A 410 gives 'expired'. Without a status, 0 matches no entry, which gives 'error'.
    return failures[httpStatusOf(error) ?? 0] ?? 'error'
  }
}

/** Confirms an address by the token of the link in the mail. */
export async function confirmEmail(token: string) {
  const outcome = await send(token)
  if (outcome === 'confirmed') captureEvent('account_email_confirmed')
  else captureEvent('account_email_confirm_failed', { reason: outcome })
  return outcome
}
