import type { Answer, CallName, Question } from '../../../shared/service/calls.ts'
import { api, HttpError, type HttpResponse, optionalAuthConfig, path, type RequestOptions } from './http.ts'
import { usable, type Needs } from './needs.ts'
import { withoutTraces } from './without-traces.ts'

export type { Question } from '../../../shared/service/calls.ts'

export interface AskOptions extends Pick<RequestOptions, 'signal' | 'keepalive' | 'timeoutMs' | 'onProgress'> {
  /** Lets the service recognise a repeated call, so that what it asks for is done only once. */
  requestKey?: string | undefined
  /** Leaves out the player's token, although they are signed in. */
  asGuest?: boolean
  /** The kind of file that is wanted, such as "text/markdown". */
  accept?: string
}

/** What the options must hold: `needs` for a record that is read, `responseType` for a file, nothing else otherwise. */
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

/**
 * Takes out of pictures and films where they were taken. One that can't be read goes as it is: the service refuses it.
 */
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

/** The whole response, unchecked: for the few callers that need its status or headers. All others use `ask`. */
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
    // Only forms are waited for. All other calls must go out at once, as the page may be about to close.
    body: form ? await formOf(form as Parameters<typeof formOf>[0]) : body,
    query: query as NonNullable<RequestOptions['query']>,
  })
}

/**
 * Calls the service, with the player's token if somebody is signed in: `ask('GET /api/playlists/:playlistId', {
 * playlistId }, { needs: { title: '' } })`. Rejects when the service refuses, and when its answer lacks what `needs`
 * names.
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
