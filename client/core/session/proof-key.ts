const STATE_CHARACTERS = 'ABCDEFGHIJKLMNOPQRSTUVWXYZabcdefghijklmnopqrstuvwxyz0123456789-._~'
const ATTEMPTS_KEY = 'kestova.sign-in-attempts'
const KEPT_ATTEMPTS = 4

/** What must be remembered of a sign-in until its answer comes back from the browser. */
export interface SignInAttempt {
  state: string
  codeVerifier: string
}

export const generateRandomString = (length: number): string =>
  Array.from(
    crypto.getRandomValues(new Uint8Array(length)),
    (byte) => STATE_CHARACTERS[byte % STATE_CHARACTERS.length],
  ).join('')

async function sha256(text: string): Promise<Uint8Array> {
  const bytes = new TextEncoder().encode(text)
  // Pages without a secure origin have no digest service.
  if (!crypto.subtle) return (await import('@noble/hashes/sha2.js')).sha256(bytes)
  return new Uint8Array(await crypto.subtle.digest('SHA-256', bytes))
}

export async function generateCodeChallenge(verifier: string): Promise<string> {
  const digest = String.fromCharCode(...(await sha256(verifier)))
  return btoa(digest).replaceAll('+', '-').replaceAll('/', '_').replaceAll('=', '')
}

/** The claims of a token, unchecked; an unreadable token has none. */
export function decodeJwt(token: string): Record<string, unknown> {
  try {
    const payload = (token.split('.')[1] ?? '').replaceAll('-', '+').replaceAll('_', '/')
    const bytes = Uint8Array.from(atob(payload), (character) => character.charCodeAt(0))
    return JSON.parse(new TextDecoder().decode(bytes))
  } catch {
    return {}
  }
}

function readAttempts(): SignInAttempt[] {
  try {
    return JSON.parse(sessionStorage.getItem(ATTEMPTS_KEY) ?? '[]')
  } catch {
    return []
  }
}

const writeAttempts = (attempts: readonly SignInAttempt[]) =>
  sessionStorage.setItem(ATTEMPTS_KEY, JSON.stringify(attempts.slice(-KEPT_ATTEMPTS)))

/** The sign-ins under way; an older one may still be finished in a browser tab that stayed open. */
export const signInAttempts = {
  add: (attempt: SignInAttempt) =>
    writeAttempts([...readAttempts().filter(({ state }) => state !== attempt.state), attempt]),
  take(state: string | null): SignInAttempt | undefined {
    const attempts = readAttempts()
    writeAttempts(attempts.filter((each) => each.state !== state))
    return attempts.find((each) => each.state === state)
  },
  hasAny: () => readAttempts().length > 0,
  clear: () => sessionStorage.removeItem(ATTEMPTS_KEY),
}
