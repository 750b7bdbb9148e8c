import type { User } from 'oidc-client-ts'
import { failureText } from '../service/http.ts'
import { accountFromClaims, type AuthenticatedAccount } from './account.ts'
import { renewTwice } from './provider.ts'

export interface WebUser {
  token: string
  account: AuthenticatedAccount
}

export interface RedirectOptions {
  /** The provider asks again who is signing in. */
  prompt?: 'login'
  signUp: boolean
}

// The sign-in library serves browsers alone, so the other builds never load it.
const manager = async () => (await import('./oidc-manager.ts')).getUserManager()

const webUser = ({ access_token: token, profile }: User): WebUser => ({
  token,
  account: accountFromClaims({ ...profile }),
})

/** Whether the provider has really refused, and didn't just fail. */
const isRefusal = (error: unknown) =>
  error instanceof Error &&
  'error' in error &&
  error.error !== 'server_error' &&
  error.error !== 'temporarily_unavailable'

/** Sign-in by redirect, in a plain browser. */
export const webSignIn = {
  /** Whoever is still signed in from an earlier visit. */
  async currentUser(): Promise<WebUser | undefined> {
    const user = await (await manager()).getUser()
    return user && !user.expired ? webUser(user) : undefined
  },

  /** `refused` says that only a new sign-in helps; `unreachable`, that the next try may work. */
  async renew(): Promise<WebUser | 'refused' | 'unreachable'> {
    try {
      const users = await manager()
      const hasRefreshToken = Boolean((await users.getUser())?.refresh_token)
      const isRefused = (error: unknown) => !hasRefreshToken || isRefusal(error)
      const user = await renewTwice(() => users.signinSilent(), isRefused).catch((error: unknown) => {
        if (!isRefused(error)) throw error
        console.error('Silent renew refused:', failureText(error))
      })
      return user ? webUser(user) : 'refused'
    } catch (error) {
      console.error('Silent renew failed:', failureText(error))
      return 'unreachable'
    }
  },

  async onRenewed(listener: (user: WebUser) => void) {
    ;(await manager()).events.addUserLoaded((user) => listener(webUser(user)))
  },

  /** Leaves the page. */
  async redirect({ prompt, signUp }: RedirectOptions) {
    const users = await manager()
    await users.signinRedirect({
      ...(prompt ? { prompt } : {}),
      extraQueryParams: { ...users.settings.extraQueryParams, ...(signUp ? { screen_hint: 'signup' } : {}) },
    })
  },

  /** Takes the provider's answer out of the page's address. */
  async complete(): Promise<WebUser> {
    const user = await (await manager()).signinCallback()
    if (!user) throw new Error('The provider named no user')
    return webUser(user)
  },

  refreshToken: async () => (await (await manager()).getUser())?.refresh_token,

  async signOut() {
    await (await manager()).signoutRedirect()
  },

  /** Deletes the stored session. With `token`, only if that is still the newest: another tab may have renewed it. */
  async forget(token?: string) {
    const users = await manager()
    if (token === undefined || (await users.getUser())?.access_token === token) await users.removeUser()
  },
}
