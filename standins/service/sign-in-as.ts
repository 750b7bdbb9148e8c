/*
 * Signs a player in over HTTP with the authorization code flow and PKCE, then calls routes with
 * the resulting access token. The sign-in posts the player's choice to the authorize address,
 * takes the code from the redirect, and trades it for tokens together with the verifier and
 * redirect address of that same attempt. Nothing is kept between calls, so the caller holds the
 * session and passes it on.
 */
import { createHash, randomBytes } from 'node:crypto'
import { AUDIENCE, CLIENT_ID } from './settings.ts'

export interface Session {
  access_token: string
  refresh_token: string
  id_token: string
  expires_in: number
}

/** Signs a sample player in without a browser, for tests that begin signed in. */
export async function signInAs(url: string, accountId: string): Promise<Session> {
  const { code, verifier, redirectUri } = await authorize(url, { account: accountId, answer: 'sign-in' })
  const response = await askForToken(url, {
    grant_type: 'authorization_code',
    code,
    redirect_uri: redirectUri,
    code_verifier: verifier,
  })
  if (!response.ok) throw new Error(`The sign-in was refused: ${await response.text()}`)
  return (await response.json()) as Session
}

/**
 * Returns the raw response, so a caller can also examine a refusal. Fields come after the client
 * id and can replace it.
 */
export const askForToken = (url: string, fields: Record<string, string>) =>
  fetch(`${url}/identity/oauth/token`, {
    method: 'POST',
    body: new URLSearchParams({ client_id: CLIENT_ID, ...fields }),
  })

/** Calls a route, such as `GET /api/feed`, as this player or signed out. */
export function callAs(url: string, route: string, session?: Session, body?: unknown): Promise<Response> {
  const [method = '', path = ''] = route.split(' ')
  const headers: Record<string, string> = { 'Content-Type': 'application/json' }
  if (session) headers['Authorization'] = `Bearer ${session.access_token}`
  // Only an undefined body is left out; null is sent as the JSON text `null`.
  return fetch(url + path, { method, headers, ...(body !== undefined && { body: JSON.stringify(body) }) })
}

/** Fills in the sign-in page, and returns what the client would get back. */
export async function authorize(url: string, choice: Record<string, string>, changes: Record<string, string> = {}) {
  // 48 random bytes give 64 base64url characters, within the 43 to 128 that PKCE allows.
  const verifier = randomBytes(48).toString('base64url')
  const redirectUri = `${url}/desktop-auth-callback`
  // Changes come last and override the defaults, but the returned verifier and redirect address
  // stay those made above.
  const query = new URLSearchParams({
    client_id: CLIENT_ID,
    redirect_uri: redirectUri,
    response_type: 'code',
    scope: 'openid profile email offline_access',
    audience: AUDIENCE,
    state: randomBytes(16).toString('hex'),
    code_challenge: createHash('sha256').update(verifier).digest('base64url'),
    code_challenge_method: 'S256',
    ...changes,
  })
  // The redirect must not be followed, because the code is read from its location header.
  const response = await fetch(`${url}/identity/authorize?${query}`, {
    method: 'POST',
    body: new URLSearchParams(choice),
    redirect: 'manual',
  })
  const location = response.headers.get('location')
  // Without a location, the bare service address is parsed instead: state and error become null,
  // and the code an empty string.
  const answer = new URL(location ?? url).searchParams
  return {
    status: response.status,
    location,
    verifier,
    redirectUri,
    sentState: query.get('state'),
    state: answer.get('state'),
    code: answer.get('code') ?? '',
    error: answer.get('error'),
  }
}
