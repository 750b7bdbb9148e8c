import { messageOf } from '../../shared/message-of.ts'
import { steadyFetch } from '../files/steady-fetch.ts'
import type { StreamedForm } from './file-form.ts'
import { sendStream } from './send-stream.ts'

/** A failure of the service's or, with status 0, of the way to it. */
export interface Failure {
  ok: false
  status: number
  message: string
}

export type Answer = { ok: true; status: number; body: unknown } | Failure

export interface CallOptions {
  json?: object | undefined
  headers?: Record<string, string> | undefined
  signal?: AbortSignal | undefined
  /** A minute, when not given. */
  timeoutMs?: number | undefined
  /** How much of a failure's text the answer repeats. */
  excerpt?: number | undefined
}

/**
 * Calls the service as the signed-in player, with a new token where it refuses the old one. No call throws, and none is
 * repeated in another player's name.
 */
export interface ServiceApi {
  isSignedIn(): boolean
  /** Aborted once the player of now has signed out: what was begun for them ends then. */
  session(): AbortSignal
  call(method: 'GET' | 'POST' | 'PATCH' | 'DELETE', path: string, options?: CallOptions): Promise<Answer>
  /** Sends a form with a file of any size. It is made anew for each try. */
  postForm(path: string, makeForm: () => Promise<StreamedForm>): Promise<Answer>
  /** The raw answer, for files; nothing when signed out or out of reach. */
  request(path: string, init?: RequestInit): Promise<Response | undefined>
}

export interface ServiceApiOptions {
  serviceUrl: string
  accessToken: () => string | undefined
  /** Without it, nobody signs out. */
  session?: () => AbortSignal
  /** Answers what takes the place of a token that the service has refused. */
  renewed?: (refused: string) => Promise<string | undefined>
}

const CALL_TIMEOUT_MS = 60_000

export const failed = (message: string, status = 0): Failure => ({ ok: false, status, message })
export const notSignedIn = () => failed('Not signed in', 401)
export const aborted = () => failed('aborted')
const TIMED_OUT = 'timed out'
const LOST = new Set([0, 408, 502, 504])
/**
 * The service may have done what it was asked, though no answer of its own came: another try will tell. One that had all
 * its time to answer has none a moment later.
 */
export const isLost = (answer: Answer): boolean => !answer.ok && LOST.has(answer.status) && answer.message !== TIMED_OUT
export const reasonOf = (error: unknown, otherwise: string) => messageOf(error) || otherwise

/** A path of the service. What is put into it stays one part of it, whatever it holds. */
export const apiPath = (texts: TemplateStringsArray, ...ids: readonly string[]) =>
  // Encoded or not, dots alone would climb to another path.
  String.raw({ raw: texts }, ...ids.map((id) => (/^\.*$/.test(id) ? '-' : encodeURIComponent(id))))

/** Ids become parts of file names. */
export const isPlainId = (id: string) => /^[\w-]{1,128}$/.test(id)

export function failureOf(error: unknown, signal?: AbortSignal): Failure {
  if (signal?.aborted) return aborted()
  return failed(error instanceof Error && error.name === 'TimeoutError' ? TIMED_OUT : reasonOf(error, 'network error'))
}

function answerOf(status: number, text: string, excerpt: number): Answer {
  if (status < 200 || status >= 300) return failed(text.slice(0, excerpt), status)
  return { ok: true, status, body: text ? JSON.parse(text) : undefined }
}

const authorization = (token: string) => ({ authorization: `Bearer ${token}` })

const neverEnding = new AbortController().signal

export function createServiceApi(options: ServiceApiOptions): ServiceApi {
  const { serviceUrl, accessToken, session = () => neverEnding, renewed = async () => undefined } = options

  /** Nothing while nobody is signed in. */
  async function asPlayer<Result extends { status: number } | undefined>(
    send: (token: string) => Promise<Result>,
  ): Promise<Result | undefined> {
    const token = accessToken()
    if (!token) return undefined
    const player = session()
    const answer = await send(token)
    const next = answer?.status === 401 ? await renewed(token) : undefined
    return next && !player.aborted ? send(next) : answer
  }

  return {
    isSignedIn: () => accessToken() !== undefined,
    session,
    async call(method, path, { json, headers, signal, timeoutMs = CALL_TIMEOUT_MS, excerpt = 200 } = {}) {
      async function send(token: string): Promise<Answer> {
        const timeout = AbortSignal.timeout(timeoutMs)
        try {
          const response = await fetch(serviceUrl + path, {
            method,
            signal: signal ? AbortSignal.any([signal, timeout]) : timeout,
            headers: { ...headers, ...authorization(token), ...(json && { 'content-type': 'application/json' }) },
            ...(json && { body: JSON.stringify(json) }),
          })
          return answerOf(response.status, await response.text(), excerpt)
        } catch (error) {
          return failureOf(error, signal)
        }
      }
      return (await asPlayer(send)) ?? notSignedIn()
    },
    async postForm(path, makeForm) {
      async function send(token: string): Promise<Answer> {
        try {
          const { headers, content } = await makeForm()
          const request = { method: 'POST', headers: { ...headers, ...authorization(token) }, content } as const
          const { status, text } = await sendStream(serviceUrl + path, request)
          return answerOf(status, text, 200)
        } catch (error) {
          return failureOf(error)
        }
      }
      return (await asPlayer(send)) ?? notSignedIn()
    },
    request: (path, { headers, ...init } = {}) =>
      asPlayer((token) =>
        steadyFetch(serviceUrl + path, { ...init, headers: { ...headers, ...authorization(token) } }).catch(
          () => undefined,
        ),
      ),
  }
}
