/*
 * Asks the service for a developer's token and shapes the answer into token, expiry and account; a
 * failed request is caught here, so callers check for undefined.
 */
import { ask } from '../service/ask.ts'
import { failureText, httpStatusOf } from '../service/http.ts'

/** Nothing when the service doesn't allow it, after a line in the log. */
export async function signInAsDeveloper(admin: boolean) {
  try {
    const needs = { token: '', expiresIn: 0, accountId: '', email: '' } as const
    const { token, expiresIn, accountId, email } = await ask(
      'POST /api/dev/login',
      { body: { admin } },
      { asGuest: true, needs },
    )
    // `expiresIn` counts as seconds: 3600 sets the expiry 3,600,000 ms from now.
    return {
      token,
      tokenExpiry: Date.now() + expiresIn * 1000,
      account: { accountId, email, pictureLink: '', authBio: '' },
    }
  } catch (error) {
    console.error(httpStatusOf(error) ? 'Dev login failed:' : 'Dev login error:', failureText(error))
    return undefined
  }
}
