import { z } from 'zod'
import type { Handlers } from '../../../shared/bridge/define.ts'
import type { signIn } from '../../../shared/bridge/sign-in.ts'
import type { SystemServices } from '../../runtime/runtime.ts'
import type { AccountPresence } from './account-presence.ts'
import type { LinkDelivery } from './links.ts'
import type { TokenStore } from './token-store.ts'

const EXCHANGE_TIMEOUT_MS = 15_000

const storedTokens = z.object({ accessToken: z.string().min(1), refreshToken: z.string().catch('') })
const formFields = z.record(z.string(), z.string())

/** Posts a token request; only the provider that this program signs in with gets one. */
export function createTokenExchange(endpoints: readonly string[]) {
  return async (address: unknown, fields: unknown): Promise<unknown> => {
    const endpoint = endpoints.find((each) => each === address)
    if (!endpoint) throw new Error('Token exchange refused: not the sign-in provider')
    const response = await fetch(endpoint, {
      method: 'POST',
      body: new URLSearchParams(formFields.parse(fields)),
      signal: AbortSignal.timeout(EXCHANGE_TIMEOUT_MS),
    })
    const text = await response.text()
    if (!response.ok) throw new Error(`Token exchange failed: ${response.status} ${text}`)
    if (text === '') return undefined // the answer to revoking a token is empty
    try {
      return JSON.parse(text)
    } catch {
      throw new Error(`Token exchange returned non-JSON: ${text.slice(0, 200)}`)
    }
  }
}

/** The host's part in signing in: the system's browser, the exchange of codes, and the tokens' only copy on disk. */
export function signInHandlers({
  system,
  links,
  tokens,
  account,
  exchange,
  nowPlaying,
  achievements,
  library,
  ads,
}: {
  system: Pick<SystemServices, 'openExternal'>
  links: LinkDelivery
  tokens: TokenStore
  account: AccountPresence
  exchange: ReturnType<typeof createTokenExchange>
  nowPlaying: { refresh(): void; forget(): void }
  achievements: { sessionAvailable(): void }
  library: { sessionAvailable(): Promise<void> }
  ads: { clearUserEmail(): void }
}): Handlers<typeof signIn> {
  return {
    async openExternalAuth(address) {
      void tokens.prepare() // while the player is in the browser
      if (!(await system.openExternal(address))) throw new Error('No browser could be opened')
    },
    drainPendingCallback: () => links.takeSignInLink(),
    tokenExchange: exchange,
    storeDesktopTokens(record) {
      // Only with stored tokens can the host's own services act for the account.
      if (tokens.store(storedTokens.parse(record))) account.signedIn()
      nowPlaying.refresh()
      achievements.sessionAvailable()
      void library.sessionAvailable()
    },
    readDesktopTokens: tokens.open,
    clearDesktopTokens() {
      nowPlaying.forget()
      tokens.clear()
      account.signedOut()
      ads.clearUserEmail()
    },
  }
}
