import type { Answer, CallName, Question } from '../../../shared/service/calls.ts'
import { api, HttpError, type HttpResponse, optionalAuthConfig, path, type RequestOptions } from './http.ts'
import { usable, type Needs } from './needs.ts'
import { withoutTraces } from './without-traces.ts'

export type { Question } from '../../../shared/service/calls.ts'

export interface AskOptions extends Pick<RequestOptions, 'signal' | 'keepalive' | 'timeoutMs' | 'onProgress'> {
  /** By it the service knows a call that is repeated, and does only once what it asks. */
  requestKey?: string | undefined
  /** Without the player's name, though they are signed in. */
  asGuest?: boolean
  /** The kind of file that is wanted, such as "text/markdown". */
  accept?: string
}

/** An answer that is read names what the client can't do without, a file only that it is one. */
type Reading<Value> = [Value] extends [never]
  ? [options?: AskOptions]
  : [Value] extends [Blob]
    ? [options: AskOptions & { responseType: 'blob' }]
    : [options: AskOptions & { needs: Needs<Value> }]

interface AllOptions extends AskOptions {
  needs?: unknown
  responseType?: 'blob'
}

function fill(route: string, values: Readonly<Record<string, unknown>>): string {
  return route.replace(/:(\w+)\*?/g, (_, name: string) => path`${String(values[name])}`)
}

/** Pictures and films tell nobody where they were taken. What can't be read, the service refuses. */
async function sendable(value: string | Blob): Promise<string | Blob> {
  if (!(value instanceof File) || !/^(image|video)\//.test(value.type)) return value
  return (await withoutTraces(value).catch(() => undefined)) ?? value
}

async function formOf(fields: Readonly<Record<string, string | Blob | undefined>>): Promise<FormData> {
  const form = new FormData()
  for (const [name, value] of Object.entries(fields)) {
    if (value !== undefined) form.append(name, await sendable(value))
  }
  return form
}

/** The whole response, with nothing said of what it needs to have. */
export async function responseTo<const Name extends CallName>(
  name: Name,
  question: Question<Name>,
  { requestKey, asGuest, accept, ...options }: AskOptions & Pick<RequestOptions, 'responseType'> = {},
): Promise<HttpResponse<unknown>> {
  const [method = 'GET', route = '/'] = name.split(' ')
  const { body, form, query, ...values } = question as Record<string, unknown>
  const headers = {
    ...(asGuest ? {} : optionalAuthConfig().headers),
    ...(accept && { Accept: accept }),
    ...(requestKey && { 'Idempotency-Key': requestKey }),
  }
  return api.request({
    ...options,
    headers,
    method,
    path: fill(route, values),
    // All others go out at once: the page may be about to close.
    body: form ? await formOf(form as Parameters<typeof formOf>[0]) : body,
    query: query as NonNullable<RequestOptions['query']>,
  })
}

/**
 * Asks the service in the player's name, if there is one: `ask('GET /api/playlists/:playlistId', { playlistId }, { needs:
 * { title: '' } })`. Fails with what the service said, and when the answer lacks what is needed of it.
 */
export async function ask<const Name extends CallName>(
  name: Name,
  question: Question<Name>,
  ...[options]: Reading<Answer<Name>>
): Promise<[Answer<Name>] extends [never] ? void : Answer<Name>> {
  const { needs, ...rest } = (options ?? {}) as AllOptions
  const { data, status } = await responseTo(name, question, rest)
  const found = needs === undefined ? data : usable(data, needs)
  if (needs !== undefined && found === undefined) {
    throw new HttpError(`The answer to ${name} lacks what is needed of it`, { status, data })
  }
  return (found ?? undefined) as Awaited<ReturnType<typeof ask<Name>>>
}
