import type { z } from 'zod'
import type { Answer as AnswerTo, CallName, Form, Question } from '../../shared/service/calls.ts'
import { defined } from '../../shared/defined.ts'
import { messageOf } from '../../shared/message-of.ts'
import { parseJson } from '../../shared/parse-json.ts'
import { steadyFetch } from '../files/steady-fetch.ts'
import { fileForm, type FormFile } from './file-form.ts'
import type { Reading } from './reading.ts'
import { sendStream } from './send-stream.ts'

/** A failure of the service's or, with status 0, of the way to it. */
export interface Failure {
  ok: false
  status: number
  message: string
}

export type Answer<Body = unknown> = { ok: true; status: number; body: Body } | Failure

export interface CallOptions {
  /** Lets the service recognise a repeated call, so that what it asks for is done only once. */
  requestKey?: string | undefined
  /** Leaves out the player's token, although they are signed in. */
  asGuest?: boolean
  signal?: AbortSignal | undefined
  /** A minute, when not given. Forms take as long as they take. */
  timeoutMs?: number | undefined
  /** How much of a failure's text the answer repeats. */
  excerpt?: number | undefined
}

/** The same question as the client's, but files need not be in memory. */
export type HostQuestion<Name extends CallName> = Omit<Question<Name>, 'form'> &
  ([Form<Name>] extends [never]
    ? object
    : { form: { [Field in keyof Form<Name>]: Form<Name>[Field] extends File ? FormFile : Form<Name>[Field] } })

/** Without a schema, nothing is read of the answer. */
export type ReadOptions<Name, Schema extends z.ZodType> = CallOptions & { answer?: Schema & Reading<Name, Schema> }

type FileName = { [Name in CallName]: [AnswerTo<Name>] extends [Blob] ? Name : never }[CallName]

/**
 * Calls the service as the signed-in player, with a new token where it refuses the old one. No call throws, and none is
 * repeated in another player's name.
 */
export interface ServiceApi {
  isSignedIn(): boolean
  /** Aborts when the present player signs out, so that what was begun for them ends. */
  session(): AbortSignal
  /**
   * `call('GET /api/jobs/:jobId', { jobId }, { answer: z.object({ status: z.string() }) })`. An answer that does not fit
   * its schema is a failure with the status that it came with.
   */
  call<const Name extends CallName, Schema extends z.ZodType = z.ZodUndefined>(
    name: Name,
    question: HostQuestion<Name>,
    options?: ReadOptions<Name, Schema>,
  ): Promise<Answer<z.output<Schema>>>
  /** A file, as it comes; nothing when signed out or out of reach. */
  file<const Name extends FileName>(name: Name, question: HostQuestion<Name>): Promise<Response | undefined>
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
 * Whether the service may have done what it was asked although no answer came, so that a second try is worth it. A call
 * that timed out isn't repeated: a moment later it would time out again.
 */
export const isLost = (answer: Answer): boolean => !answer.ok && LOST.has(answer.status) && answer.message !== TIMED_OUT
/** What was answered; only when the service is out of reach does the log say so. */
export function bodyOf<Body>(answer: Answer<Body>, trouble: string): Body | undefined {
  if (answer.ok) return answer.body
  if (answer.status === 0) console.warn(trouble, answer.message)
  return undefined
}

export const reasonOf = (error: unknown, otherwise: string) => messageOf(error) || otherwise

/** Ids become parts of file names. */
export const isPlainId = (id: string) => /^[\w-]{1,128}$/.test(id)

export function failureOf(error: unknown, signal?: AbortSignal): Failure {
  if (signal?.aborted) return aborted()
  return failed(error instanceof Error && error.name === 'TimeoutError' ? TIMED_OUT : reasonOf(error, 'network error'))
}

/** One part of a path, whatever it holds. Encoded or not, dots alone would climb to another path. */
const pathPart = (value: string) => (/^\.*$/.test(value) ? '-' : encodeURIComponent(value))

/** A call on its way. */
export interface Sending extends CallOptions {
  method: string
  path: string
  body?: unknown
  form?: { file: FormFile } & Record<string, string | number | undefined>
}

function sendingOf(name: string, question: object): Sending {
  const [method = 'GET', route = '/'] = name.split(' ')
  const { body, form, query = {}, ...values } = question as Partial<Sending> & { query?: Record<string, string> }
  const path = route.replace(/:(\w+)\*?/g, (_, each: string) => pathPart(String(Object(values)[each])))
  const search = new URLSearchParams(defined(query))
  return { method, path: search.size > 0 ? `${path}?${search}` : path, ...defined({ body, form }) }
}

/** Makes `call`, with its types, out of a function that sends requests. */
export const callThrough = (send: (sending: Sending) => Promise<Answer>): ServiceApi['call'] =>
  async function call(name, question, { answer: schema, ...options } = {}) {
    const answer = await send({ ...options, ...sendingOf(name, question) })
    if (!answer.ok) return answer
    const read = schema?.safeParse(answer.body)
    if (read && !read.success) return failed('The answer could not be read', answer.status)
    return { ...answer, body: read?.data as z.output<NonNullable<typeof schema>> }
  }

/** A web page is no success: something before the service gave it, such as a hotel's sign-in page. */
export function answerOf(status: number, text: string, excerpt = 200): Answer {
  if (status < 200 || status >= 300) return failed(text.slice(0, excerpt), status)
  if (/^\s*</.test(text)) return failed('A web page answered in place of the service')
  return { ok: true, status, body: parseJson(text) }
}

const authorization = (token: string) => ({ authorization: `Bearer ${token}` })

const neverEnding = new AbortController().signal

export function createServiceApi(options: ServiceApiOptions): ServiceApi {
  const { serviceUrl, accessToken, session = () => neverEnding, renewed = async () => undefined } = options

  /** Nothing while nobody is signed in. */
  async function asPlayer<Result extends { status: number } | undefined>(
    ask: (token: string) => Promise<Result>,
  ): Promise<Result | undefined> {
    const token = accessToken()
    if (!token) return undefined
    const player = session()
    const answer = await ask(token)
    const next = answer?.status === 401 ? await renewed(token) : undefined
    return next && !player.aborted ? ask(next) : answer
  }

  async function sendForm({ file, ...texts }: NonNullable<Sending['form']>, sending: Sending, own: object) {
    const { headers, content } = await fileForm(file, texts)
    const { method, path, signal, excerpt } = sending
    const { status, text } = await sendStream(
      serviceUrl + path,
      { method, headers: { ...headers, ...own }, content },
      signal,
    )
    return answerOf(status, text, excerpt)
  }

  async function sendJson({ method, path, body, signal, excerpt, ...sending }: Sending, own: object) {
    const timeout = AbortSignal.timeout(sending.timeoutMs ?? CALL_TIMEOUT_MS)
    const response = await fetch(serviceUrl + path, {
      method,
      signal: signal ? AbortSignal.any([signal, timeout]) : timeout,
      headers: { ...own, ...(body !== undefined && { 'content-type': 'application/json' }) },
      ...(body !== undefined && { body: JSON.stringify(body) }),
    })
    return answerOf(response.status, await response.text(), excerpt)
  }

  async function send(sending: Sending): Promise<Answer> {
    const { form, requestKey, asGuest, signal } = sending
    async function sendAs(token?: string) {
      const own = { ...(token && authorization(token)), ...(requestKey && { 'idempotency-key': requestKey }) }
      try {
        return await (form ? sendForm(form, sending, own) : sendJson(sending, own))
      } catch (error) {
        return failureOf(error, signal)
      }
    }
    return asGuest ? sendAs() : ((await asPlayer(sendAs)) ?? notSignedIn())
  }

  return {
    isSignedIn: () => accessToken() !== undefined,
    session,
    call: callThrough(send),
    file: (name, question) =>
      asPlayer((token) =>
        steadyFetch(serviceUrl + sendingOf(name, question).path, { headers: authorization(token) }).catch(
          () => undefined,
        ),
      ),
  }
}
