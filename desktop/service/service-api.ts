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

/** Calls the service as the signed-in player. No call throws. */
export interface ServiceApi {
  isSignedIn(): boolean
  call(method: 'GET' | 'POST' | 'PATCH' | 'DELETE', path: string, options?: CallOptions): Promise<Answer>
  /** Sends a form with a file of any size. */
  postForm(path: string, form: StreamedForm): Promise<Answer>
  /** The raw answer, for files; nothing when signed out or out of reach. */
  request(path: string, init?: RequestInit): Promise<Response | undefined>
}

export interface ServiceApiOptions {
  serviceUrl: string
  accessToken: () => string | undefined
}

const CALL_TIMEOUT_MS = 60_000

export const failed = (message: string, status = 0): Failure => ({ ok: false, status, message })
export const notSignedIn = () => failed('Not signed in', 401)
export const aborted = () => failed('aborted')
export const reasonOf = (error: unknown, otherwise: string) => messageOf(error) || otherwise

/** A path of the service. What is put into it stays one part of it, whatever it holds. */
export const apiPath = (texts: TemplateStringsArray, ...ids: readonly string[]) =>
  // Encoded or not, dots alone would climb to another path.
  String.raw({ raw: texts }, ...ids.map((id) => (/^\.*$/.test(id) ? '-' : encodeURIComponent(id))))

/** Ids become parts of file names. */
export const isPlainId = (id: string) => /^[\w-]{1,128}$/.test(id)

export function failureOf(error: unknown, signal?: AbortSignal): Failure {
  if (signal?.aborted) return aborted()
  return failed(
    error instanceof Error && error.name === 'TimeoutError' ? 'timed out' : reasonOf(error, 'network error'),
  )
}

function answerOf(status: number, text: string, excerpt: number): Answer {
  if (status < 200 || status >= 300) return failed(text.slice(0, excerpt), status)
  return { ok: true, status, body: text ? JSON.parse(text) : undefined }
}

const authorization = (token: string) => ({ authorization: `Bearer ${token}` })

export function createServiceApi({ serviceUrl, accessToken }: ServiceApiOptions): ServiceApi {
  return {
    isSignedIn: () => accessToken() !== undefined,
    async call(method, path, { json, headers, signal, timeoutMs = CALL_TIMEOUT_MS, excerpt = 200 } = {}) {
      const token = accessToken()
      if (!token) return notSignedIn()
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
    },
    async postForm(path, { headers, content }) {
      const token = accessToken()
      if (!token) return notSignedIn()
      const authorized = { ...headers, ...authorization(token) }
      try {
        const { status, text } = await sendStream(serviceUrl + path, { method: 'POST', headers: authorized, content })
        return answerOf(status, text, 200)
      } catch (error) {
        return failureOf(error)
      }
    },
    async request(path, { headers, ...init } = {}) {
      const token = accessToken()
      if (!token) return undefined
      const authorized = { ...headers, ...authorization(token) }
      return steadyFetch(serviceUrl + path, { ...init, headers: authorized }).catch(() => undefined)
    },
  }
}
