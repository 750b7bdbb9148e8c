import { promiseTimeout } from '@vueuse/core'
import { getBridge, getPhone } from '../build.ts'
import { useConfig } from '../config.ts'

export const SCOPE = 'openid profile email offline_access'
const RENEW_AGAIN_MS = 1000
const REVOKE_AGAIN_MS = 60_000

export interface TokenAnswer {
  access_token: string
  refresh_token?: string
  /** In seconds. */
  expires_in?: number
  id_token?: string
}

export const providerUrl = (operation: 'authorize' | 'oauth/token' | 'oauth/revoke' | 'v2/logout') =>
  `${useConfig().issuer}/${operation}`

/** Where the provider sends the browser after a sign-in and after a sign-out. */
export function returnAddresses() {
  const phone = getPhone()
  if (getBridge()) {
    const { siteUrl } = useConfig()
    return { signedIn: `${siteUrl}/desktop-auth-callback`, signedOut: `${siteUrl}/desktop-auth-signed-out` }
  }
  if (phone) return { signedIn: `${phone.scheme}callback`, signedOut: `${phone.scheme}logout` }
  return { signedIn: `${location.origin}/authorize`, signedOut: location.origin }
}

export const toQuery = (fields: Readonly<Record<string, string>>) =>
  Object.entries(fields)
    .map(([name, value]) => `${name}=${encodeURIComponent(value)}`)
    .join('&')

function parseAnswer(text: string): TokenAnswer {
  try {
    return JSON.parse(text)
  } catch {
    throw new Error('Failed to parse token response')
  }
}

async function postFromPage(url: string, fields: Record<string, string>, action: string): Promise<TokenAnswer> {
  const response = await fetch(url, { method: 'POST', body: new URLSearchParams(fields) }).catch(() => {
    throw new Error(`Network error during token ${action}`)
  })
  const text = await response.text()
  if (!response.ok) throw new Error(text || `Token ${action} failed`)
  return parseAnswer(text)
}

type TokenAction = 'exchange' | 'refresh'

async function postByBuild(fields: Record<string, string>, action: TokenAction): Promise<TokenAnswer | null> {
  const url = providerUrl('oauth/token')
  const body = { client_id: useConfig().clientId, ...fields }
  const bridge = getBridge()
  if (bridge) return (await bridge.tokenExchange(url, body)) as TokenAnswer
  const phone = getPhone()
  if (phone) return parseAnswer(await phone.postForm(url, body))
  return postFromPage(url, body, action)
}

/** Asks the provider for tokens by whatever way this build has; an error's message carries the provider's answer. */
export async function requestTokens(fields: Record<string, string>, action: TokenAction): Promise<TokenAnswer> {
  const answer = await postByBuild(fields, action)
  if (!answer?.access_token) throw new Error('The provider gave no token')
  return answer
}

async function postRevocation(token: string) {
  const url = providerUrl('oauth/revoke')
  const body = { client_id: useConfig().clientId, token, token_type_hint: 'refresh_token' }
  const [bridge, phone] = [getBridge(), getPhone()]
  if (bridge) return bridge.tokenExchange(url, body)
  if (phone) return phone.postForm(url, body)
  // Goes on while the page is left for the provider's.
  const { ok, status } = await fetch(url, { method: 'POST', body: new URLSearchParams(body), keepalive: true })
  if (!ok) throw new Error(`The provider answered ${status}`)
}

async function askTwice<Answer>(
  ask: () => Promise<Answer>,
  pauseMs: number,
  isRefused: (error: unknown) => boolean = () => false,
): Promise<Answer> {
  try {
    return await ask()
  } catch (error) {
    if (isRefused(error)) throw error
    await promiseTimeout(pauseMs)
    return ask()
  }
}

/** Ends a refresh token, which would bring new sessions for weeks. A provider in trouble is asked once more. */
export const revokeRefreshToken = (token: string) => askTwice(() => postRevocation(token), REVOKE_AGAIN_MS)

/** The provider refuses this refresh token for good. */
export const isInvalidGrant = (error: unknown) => error instanceof Error && /\binvalid_grant\b/.test(error.message)

/**
 * Tries a second time unless the provider has refused: the answer may have been lost. That must happen at once, because
 * the provider accepts a used refresh token only for some seconds more.
 */
export const renewTwice = <Answer>(renew: () => Promise<Answer>, isRefused: (error: unknown) => boolean) =>
  askTwice(renew, RENEW_AGAIN_MS, isRefused)
