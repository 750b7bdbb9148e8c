import { getBridge } from '../build.ts'
import { failureText } from '../service/http.ts'
import type { AuthenticatedAccount, CurrentUser } from './account.ts'

export interface StoredSession {
  token: string
  refreshToken: string
  /** In milliseconds since the epoch; 0 is unknown. */
  tokenExpiry: number
  currentUser: CurrentUser | undefined
  authenticatedAccount: AuthenticatedAccount | undefined
}

const KEYS = {
  TOKEN: 'kestova.session.token',
  REFRESH_TOKEN: 'kestova.session.refresh-token',
  TOKEN_EXPIRY: 'kestova.session.token-expiry',
  USER: 'kestova.session.user',
  ACCOUNT: 'kestova.session.account',
} as const

/**
 * Set by a sign-out until the next sign-in, so that the provider asks for the account again. The other tabs of a
 * browser notice the sign-out by this.
 */
export const SELECT_ACCOUNT_KEY = 'kestova_desktop_pending_select_account'
/** Whether the last player has signed out, and nobody has signed in since. */
export const hasSignedOut = () => localStorage.getItem(SELECT_ACCOUNT_KEY) === 'true'
export const tellsOfSignOut = ({ key, newValue }: StorageEvent) => key === SELECT_ACCOUNT_KEY && newValue !== null

export async function writeSession(session: StoredSession) {
  const bridge = getBridge()
  const { token: accessToken, refreshToken } = session
  const values = {
    // On the desktop the host's encrypted file is the only copy of the tokens on disk.
    ...(bridge ? {} : { [KEYS.TOKEN]: accessToken, [KEYS.REFRESH_TOKEN]: refreshToken }),
    [KEYS.TOKEN_EXPIRY]: session.tokenExpiry ? String(session.tokenExpiry) : '',
    [KEYS.USER]: session.currentUser ? JSON.stringify(session.currentUser) : '',
    [KEYS.ACCOUNT]: session.authenticatedAccount ? JSON.stringify(session.authenticatedAccount) : '',
  }
  try {
    // Deletes the last player's record when another account has signed in.
    if (readStoredAccountId() !== session.authenticatedAccount?.accountId) localStorage.removeItem(KEYS.USER)
    for (const [key, value] of Object.entries(values)) if (value) localStorage.setItem(key, value)
  } catch (error) {
    console.error('Failed to save auth state to localStorage:', failureText(error))
  }
  if (!bridge || !accessToken) return
  try {
    await bridge.storeDesktopTokens({ accessToken, refreshToken })
  } catch (error) {
    console.warn('Failed to mirror tokens to main process:', failureText(error))
  }
}

const readJson = <Value>(key: string) => JSON.parse(localStorage.getItem(key) ?? 'null') as Value | null

/** Whose session the tabs of this browser share now. */
export const readStoredAccountId = () => readJson<AuthenticatedAccount>(KEYS.ACCOUNT)?.accountId

export const readStoredUser = () => readJson<CurrentUser>(KEYS.USER) ?? undefined

/** Fails when what is stored cannot be read. */
export async function readSession(): Promise<StoredSession | undefined> {
  const bridge = getBridge()
  const tokens = bridge
    ? await bridge.readDesktopTokens()
    : {
        accessToken: localStorage.getItem(KEYS.TOKEN) ?? '',
        refreshToken: localStorage.getItem(KEYS.REFRESH_TOKEN) ?? '',
      }
  if (!tokens?.accessToken) return undefined
  return {
    token: tokens.accessToken,
    refreshToken: tokens.refreshToken,
    tokenExpiry: Number.parseInt(localStorage.getItem(KEYS.TOKEN_EXPIRY) ?? '0', 10) || 0,
    currentUser: readStoredUser(),
    authenticatedAccount: readJson<AuthenticatedAccount>(KEYS.ACCOUNT) ?? undefined,
  }
}

export function eraseSession() {
  for (const key of Object.values(KEYS)) localStorage.removeItem(key)
  getBridge()
    ?.clearDesktopTokens()
    .catch((error: unknown) => console.warn('Failed to clear main process tokens:', failureText(error)))
}
