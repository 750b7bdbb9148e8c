import { createEventHook } from '@vueuse/core'
import { messageOf } from '../../../shared/message-of.ts'
import { useConfig } from '../config.ts'
import { fetchWithProgress } from './fetch-with-progress.ts'

const DEFAULT_TIMEOUT_MS = 10_000
/** For uploads, renders and other calls that may run long. */
export const LONG_TIMEOUT_MS = 60_000

export type RefreshResult = 'refreshed' | 'transient' | 'invalid_grant' | 'no_token'

/** What the HTTP client needs to know of the session; the authentication store brings it. */
export interface HttpSession {
  token(): string
  /** Whether the token is, or was, one of the player who is signed in now. */
  isOwn(token: string): boolean
  /** While the session is being restored, the restore itself deals with refused calls. */
  isRestoring(): boolean
  refresh(): Promise<RefreshResult>
  /** Ends the session and asks the user to sign in again. */
  reauthenticate(): Promise<void>
  /** A call needed an account, and nobody is signed in. */
  missing(): void
  /** Staff have suspended the player: no posts, comments or reports until that time, or ever. */
  silenced(until: string | undefined): void
}

const signedOut: HttpSession = {
  token: () => '',
  isOwn: () => false,
  isRestoring: () => false,
  refresh: async () => 'no_token',
  reauthenticate: async () => {},
  missing() {},
  silenced() {},
}
let session = signedOut

export function connectSession(next: HttpSession = signedOut) {
  session = next
}

/**
 * Remembers who is signed in now; the answer tells later whether that is still so. What one player has begun must not
 * go on in another's name.
 */
export function watchPlayer(): () => boolean {
  const token = session.token()
  return () => (token === '' ? session.token() === '' : session.isOwn(token))
}

export class HttpError extends Error {
  override readonly name = 'HttpError'
  readonly status: number | undefined
  /** The service's own words on what went wrong. */
  readonly data: unknown
  code: string | undefined

  constructor(message: string, { status, data, code }: { status?: number; data?: unknown; code?: string } = {}) {
    super(message)
    this.status = status
    this.data = data
    this.code = status === 429 ? '429' : code
  }
}

/** The status of a failed call, or nothing when no answer came. */
export const httpStatusOf = (error: unknown): number | undefined =>
  error instanceof HttpError ? error.status : undefined

interface SilencedAnswer {
  readonly code?: 'SUSPENDED' | 'BANNED'
  readonly until?: string
}

/** Whether the call was refused because staff have suspended the player. The player has been told already. */
export const isSilenced = (error: unknown): error is HttpError & { readonly data: SilencedAnswer } =>
  error instanceof HttpError &&
  error.status === 403 &&
  ['SUSPENDED', 'BANNED'].includes((error.data as SilencedAnswer | undefined)?.code ?? '')

const refused = createEventHook<void>()
/** Hears when the service refuses something as forbidden: the player's rights may have changed. */
export const onRefused = refused.on

const unanswered = createEventHook<void>()
/** Hears when a read gets no answer from the service itself: the connection may be gone, or the service be updated. */
export const onUnanswered = unanswered.on

export const isRateLimited = (error: unknown): boolean => httpStatusOf(error) === 429
export const isTimedOut = (error: unknown): boolean => error instanceof HttpError && error.code === 'timeout'
/** Whether the session turned out to have ended. The player has been asked to sign in again. */
export const isSignedOut = (error: unknown): boolean => error instanceof HttpError && error.code === 'signed-out'

/** A failure in one line for the log: its status and message, and nothing of the request. */
export function failureText(error: unknown): string {
  const status = httpStatusOf(error)
  return status === undefined ? messageOf(error) : `${status} ${messageOf(error)}`
}

/** Writes a path whose values cannot reach beyond their own segment: path`/api/users/${userId}`. */
export function path(texts: TemplateStringsArray, ...segments: readonly (string | number)[]): string {
  return String.raw({ raw: texts }, ...segments.map(encodeSegment))
}

function encodeSegment(segment: string | number): string {
  const text = String(segment)
  if (text === '' || text === '.' || text === '..') throw new Error(`"${text}" cannot be part of a path`)
  return encodeURIComponent(text)
}

export interface RequestOptions {
  headers?: Record<string, string>
  query?: Record<string, string | number | boolean | readonly string[] | undefined>
  signal?: AbortSignal
  responseType?: 'json' | 'blob'
  /** Sends it on even when the page closes meanwhile. */
  keepalive?: boolean
  /** How long the call may take; ten seconds when not given. */
  timeoutMs?: number
  /** Hears which share of the body has been sent, from 0 to 1. */
  onProgress?: ((share: number) => void) | undefined
}

interface Request extends RequestOptions {
  method: string
  path: string
  body?: unknown
}

export interface HttpResponse<Body> {
  status: number
  headers: Headers
  data: Body
}

const bearer = () => ({ Authorization: `Bearer ${session.token()}` })
/** In the player's name, if there is one. */
export const optionalAuthConfig = (): { headers: Record<string, string> } => ({
  headers: session.token() ? bearer() : {},
})

function addressOf({ path: route, query = {} }: Request): string {
  if (!route.startsWith('/')) throw new Error(`"${route}" is no path of the service`)
  const search = new URLSearchParams()
  for (const [name, value] of Object.entries(query)) {
    if (value === undefined) continue
    for (const each of Array.isArray(value) ? value : [value]) search.append(name, String(each))
  }
  return `${useConfig().serviceUrl}${route}${search.size > 0 ? `?${search}` : ''}`
}

function contentOf({ body, headers = {} }: Request): Pick<RequestInit, 'headers' | 'body'> {
  // Only the browser knows the boundary that it writes between the parts of a form.
  if (body === undefined || body instanceof FormData) return { headers, ...(body && { body }) }
  return { headers: { 'Content-Type': 'application/json', ...headers }, body: JSON.stringify(body) }
}

/** Not the service's own answer, but that of something before it, such as a hotel's sign-in page. */
export const isWebPage = ({ ok, headers }: Response) => ok && /\bhtml\b/.test(headers.get('content-type') ?? '')

async function readBody(response: Response, wanted: RequestOptions['responseType']): Promise<unknown> {
  const type = response.headers.get('content-type') ?? ''
  if (isWebPage(response)) throw new HttpError('A web page answered in place of the service')
  if (response.ok && wanted === 'blob') return response.blob()
  const text = await response.text()
  if (text === '') return undefined
  if (!/\bjson\b/.test(type)) return text
  try {
    return JSON.parse(text)
  } catch {
    throw new HttpError('The answer could not be read', { status: response.status, data: text })
  }
}

function refusalText(data: unknown, response: Response): string {
  const message = (data as { message?: unknown } | undefined)?.message
  return typeof message === 'string' && message ? message : response.statusText || `Status ${response.status}`
}

async function send<Body>(request: Request): Promise<HttpResponse<Body>> {
  const { timeoutMs = DEFAULT_TIMEOUT_MS, onProgress } = request
  const timeout = AbortSignal.timeout(timeoutMs)
  const address = addressOf(request)
  try {
    const details = {
      method: request.method,
      ...contentOf(request),
      ...(request.keepalive && { keepalive: true }),
      signal: request.signal ? AbortSignal.any([request.signal, timeout]) : timeout,
    }
    const response = await (onProgress ? fetchWithProgress(address, details, onProgress) : fetch(address, details))
    const data = await readBody(response, request.responseType)
    if (!response.ok) throw new HttpError(refusalText(data, response), { status: response.status, data })
    return { status: response.status, headers: response.headers, data: data as Body }
  } catch (error) {
    if (request.signal?.aborted) throw error
    if (request.method === 'GET' && (httpStatusOf(error) ?? 502) >= 502) void unanswered.trigger()
    if (error instanceof HttpError) throw error
    if (timeout.aborted) throw new HttpError(`No answer within ${timeoutMs} ms`, { code: 'timeout' })
    throw new HttpError('The service cannot be reached')
  }
}

let reauthenticating: Promise<void> | undefined

/** However many calls are refused at once, the user is signed out and asked to sign in only once. */
function reauthenticateOnce(): Promise<void> {
  reauthenticating ??= (async () => {
    console.warn('Unauthorized - re-authenticating')
    try {
      await session.reauthenticate()
    } finally {
      reauthenticating = undefined
    }
  })()
  return reauthenticating
}

async function endSession(refusal: unknown) {
  await reauthenticateOnce()
  if (refusal instanceof HttpError) refusal.code = 'signed-out'
}

async function canReplay(token: string, refusal: unknown): Promise<boolean> {
  if (!session.isOwn(token)) return false
  // Another call may have brought a new token while this one was on its way.
  if (token !== session.token()) return true
  const result = await session.refresh()
  if (!session.isOwn(token)) return false
  if (result === 'invalid_grant' || result === 'no_token') await endSession(refusal)
  return result === 'refreshed'
}

async function sendAsUser<Body>(request: Request): Promise<HttpResponse<Body>> {
  const token = request.headers?.['Authorization']?.replace('Bearer ', '')
  try {
    return await send<Body>(request)
  } catch (error) {
    if (isSilenced(error)) session.silenced(error.data.until)
    else if (httpStatusOf(error) === 403) void refused.trigger()
    const isSigningIn = location.pathname === '/authorize'
    if (httpStatusOf(error) !== 401 || isSigningIn || session.isRestoring()) throw error
    if (!session.token()) {
      session.missing()
      throw error
    }
    if (!token || !(await canReplay(token, error))) throw error
  }
  try {
    return await send<Body>({ ...request, headers: { ...request.headers, ...bearer() } })
  } catch (error) {
    if (httpStatusOf(error) === 401 && session.isOwn(token)) await endSession(error)
    throw error
  }
}

/** Sends any request to the service. Screens use `ask` in its place, which knows all calls and their types. */
export const api = { request: sendAsUser }
export type HttpClient = typeof api
