import { rm } from 'node:fs/promises'
import type { IncomingMessage, ServerResponse } from 'node:http'
import { setImmediate as othersCalls } from 'node:timers/promises'
import type { z } from 'zod'
import type { Answer, Body, CallName, Form, PathNames, Query } from '../../../shared/service/calls.ts'
import { createTurns } from '../../../shared/turns.ts'
import type { Player } from '../people/records.ts'
import { isStaff, type StaffAccess } from '../people/staff.ts'
import type { AccessClaims } from '../sign-in/tokens.ts'
import { drain, parseJson, readForm, readText } from './body.ts'
import { Refusal } from './refusal.ts'

/**
 * Who may call a route: `anyone` (the token is ignored), `visitor` (the token is optional), `account` (signed in, even
 * without a profile), `player` (signed in with a profile), `author` (a player who isn't suspended or banned). For the
 * staff's routes, see `people/staff.ts`.
 */
export type Access = 'anyone' | 'visitor' | 'account' | 'player' | 'author' | StaffAccess

type AccountOf<A extends Access> = A extends 'anyone'
  ? undefined
  : A extends 'visitor'
    ? AccessClaims | undefined
    : AccessClaims
type PlayerOf<A extends Access> = A extends 'player' | 'author' | StaffAccess ? Player : Player | undefined

/** A query or form of which only the declared fields may be read. */
type Fields<Names extends string, All extends URLSearchParams | FormData> = Omit<All, 'get' | 'getAll' | 'has'> & {
  get(name: Names): ReturnType<All['get']>
  getAll(name: Names): ReturnType<All['getAll']>
  has(name: Names): boolean
}
/** Any name is allowed for a route that isn't in the table of calls. */
type NamesOf<Name extends string, Record> = Name extends CallName ? keyof Record & string : string

export interface Call<Path extends string = string, A extends Access = Access, Given = unknown> {
  /** Decoded path parts. The last one takes the rest of the path when it is declared as `:name*`. */
  readonly params: Readonly<Record<PathNames<Path>, string>>
  readonly query: Fields<NamesOf<Path, Query<Path>>, URLSearchParams>
  readonly body: Given
  readonly account: AccountOf<A>
  readonly player: PlayerOf<A>
  readonly request: IncomingMessage
  readonly response: ServerResponse
  form(): Promise<Fields<NamesOf<Path, Form<Path>>, FormData>>
}

interface RouteOptions<A extends Access, Schema> {
  access: A
  /** The JSON body that the route expects. */
  body?: Schema
  /** Calls a minute for one player or, signed out, one address; more are answered with 429. */
  perMinute?: number
  /** Routes with the same `act` share one count. */
  act?: string
}

export interface Route {
  readonly name: string
  readonly method: string
  readonly parts: readonly string[]
  readonly options: RouteOptions<Access, z.ZodType>
  readonly handle: (call: Call) => unknown
}

/**
 * Declares a route, as in `route('GET /api/users/:userId', { access: 'visitor' }, ({ params }) => …)`. What the handler
 * returns is sent as JSON with status 200, nothing as 204; `reply` gives another status.
 */
export function route<const Path extends string, A extends Access, Schema extends z.ZodType | undefined = undefined>(
  name: Path & Listed<Path>,
  options: RouteOptions<A, Schema> & Taking<Path, Schema>,
  handle: (call: Call<Path, A, Read<Schema>>) => Answered<Path> | Promise<Answered<Path>>,
): Route {
  const [method = 'GET', path = '/'] = name.split(' ')
  // The router checks access and body before it calls, so the handler's narrower view of the call holds.
  return {
    name,
    method,
    parts: path.split('/').slice(1),
    options: options as unknown as Route['options'],
    handle: handle as unknown as Route['handle'],
  }
}

/**
 * Refuses routes below `/api/` that are missing in the table of calls (`shared/service/`). Routes with a wildcard are
 * exempt.
 */
type Listed<Path extends string> = Path extends `${string}*` | CallName
  ? string
  : Path extends `${string} /api/${string}`
    ? { missing: 'Declare this call in its topic in shared/service/' }
    : string

type Read<Schema> = Schema extends z.ZodType<infer Value> ? Value : undefined
type Writable<Value> = Value extends File ? Value : { -readonly [Name in keyof Value]: Writable<Value[Name]> }

/** Checks that the schema accepts the body that the client sends, and reads each of its fields. */
type Taking<Path extends string, Schema, Taken = Schema extends z.ZodType ? z.input<Schema> : never> = [
  Body<Path>,
] extends [never]
  ? object
  : Writable<Body<Path>> extends Taken
    ? Having<Unread<Body<Path>, Taken>>
    : { body: 'does not take what the client sends' }
type Having<Missing> = [Missing] extends [never] ? object : { body: { lacks: Missing } }

/** The names of fields that the schema lacks, also in inner records. What they hold would be lost without a word. */
type Unread<Value, Taken> = unknown extends Taken
  ? never
  : Value extends readonly (infer Item)[]
    ? Unread<Item, Taken extends readonly (infer Other)[] ? Other : never>
    : Value extends object
      ? {
          [Name in keyof Value]-?: Name extends NameIn<Taken> ? Unread<Value[Name], FieldOf<Taken, Name>> : Name
        }[keyof Value]
      : never
type NameIn<Taken> = Taken extends unknown ? keyof Taken : never
type FieldOf<Taken, Name extends PropertyKey> = Taken extends unknown
  ? Name extends keyof Taken
    ? Taken[Name]
    : never
  : never

/**
 * Makes all optional fields explicit, so that none is forgotten. Those that don't apply are `undefined`, which JSON
 * leaves out.
 */
export type Sent<Value> = unknown extends Value
  ? Value
  : Value extends string | number | boolean | null | undefined
    ? Value
    : { [Name in keyof Value]-?: Sent<Value[Name]> | (object extends Pick<Value, Name> ? undefined : never) }

/**
 * What the handler may return: the answer that the client expects, or a reply with another status. Anything, if the
 * client reads no answer.
 */
type Answered<Path extends string> = [Answer<Path>] extends [never]
  ? unknown
  : Answer<Path> extends Blob
    ? Handled
    : Sent<Answer<Path>> | Reply<Sent<Answer<Path>>> | Handled

/** An answer with another status than 200 or 204. Made by `reply`. */
class Reply<Content = unknown> {
  readonly status: number
  readonly body: Content

  constructor(status: number, body: Content) {
    this.status = status
    this.body = body
  }
}

export const reply = <Content = undefined>(status: number, body?: Content) => new Reply(status, body as Content)

/** Returned by a handler that has written the response itself. */
export const HANDLED = { isHandled: true } as const
export type Handled = typeof HANDLED

export interface Gate {
  /** The claims of a valid token; throws a 401 for an invalid one. */
  checkToken(token: string): AccessClaims
  /** The account was deleted after it got its token. */
  isGone(account: AccessClaims): boolean
  playerOf(account: AccessClaims): Player | undefined
  /** Throws a 403 for a player who is suspended or banned. */
  refuseSilenced(player: Player): void
}

export interface Router {
  /** Undefined when no route has this path. */
  find(method: string, path: string): Match | undefined
  answer(match: Match, url: URL, exchange: Exchange): Promise<void>
}

interface Match {
  found: Route
  params: Record<string, string>
}

interface Exchange {
  request: IncomingMessage
  response: ServerResponse
  /** Gets the JSON body, for a log. */
  onBody?: ((body: unknown) => void) | undefined
}

const MINUTE_MS = 60_000
/** What may wait in memory for one player or, signed out, one address. */
const MOST_UNREAD_BYTES = 50_000_000

export function createRouter({
  routes,
  gate,
  now,
  workPath,
}: {
  routes: readonly Route[]
  gate: Gate
  now: () => number
  /** A new path for a form, which is deleted when it is answered. */
  workPath: () => string
}): Router {
  // The most specific routes come first, so that the order in which they are declared doesn't matter.
  const inOrder = routes.toSorted((a, b) => opennessOf(a).localeCompare(opennessOf(b)))
  const recentCalls = new Map<string, number[]>()
  const openAnswers = new Set<{ caller: string; response: ServerResponse }>()
  const turns = createTurns()
  const forms = createTurns()

  function find(method: string, path: string) {
    // Some programs add a slash to the links that players paste.
    const [, ...parts] = path.replace(/(?<=.)\/$/, '').split('/')
    for (const found of inOrder) {
      const params = found.method === method && matchParts(found.parts, parts)
      if (params) return { found, params }
    }
    return undefined
  }

  function admit(options: Route['options'], request: IncomingMessage) {
    const { access } = options
    if (access === 'anyone') return {}
    const token = /^Bearer +(\S+)$/i.exec(request.headers.authorization ?? '')?.[1]
    if (!token) {
      if (access === 'visitor') return {}
      throw new Refusal(401, 'SIGNED_OUT', 'Sign in first')
    }
    const account = gate.checkToken(token)
    // Somebody whose deletion got no answer may still ask for their own record, and learns that there is none.
    if (access !== 'account' && gate.isGone(account)) throw new Refusal(401, 'NO_ACCOUNT', 'This account is gone')
    const player = gate.playerOf(account)
    if (access !== 'visitor' && access !== 'account') {
      if (!player) throw new Refusal(403, 'NO_PROFILE', 'This account has no profile yet')
      if (access !== 'player' && access !== 'author' && !isStaff(access, player)) {
        throw new Refusal(403, 'STAFF_ONLY', 'Only staff may do this')
      }
      if (access === 'author' || access === 'media') gate.refuseSilenced(player)
    }
    return { account, player }
  }

  function countCall({ name, options }: Route, caller: string) {
    const { perMinute, act = name } = options
    if (!perMinute) return
    const key = `${act} ${caller}`
    const calls = (recentCalls.get(key) ?? []).filter((time) => time > now() - MINUTE_MS)
    if (calls.length >= perMinute) {
      throw new Refusal(429, 'TOO_MANY_REQUESTS', 'Too many requests, try again in a moment', { 'Retry-After': '60' })
    }
    recentCalls.set(key, [...calls, now()])
  }

  /** Refuses further answers to somebody who doesn't read the earlier ones, as they would fill the memory. */
  function noteAnswer(caller: string, response: ServerResponse) {
    let unreadBytes = 0
    for (const open of openAnswers) if (open.caller === caller) unreadBytes += open.response.writableLength
    if (unreadBytes > MOST_UNREAD_BYTES) {
      throw new Refusal(429, 'TOO_MANY_REQUESTS', 'Read the earlier answers first', { 'Retry-After': '60' })
    }
    if (response.closed) return
    const open = { caller, response }
    openAnswers.add(open)
    response.once('close', () => openAnswers.delete(open))
  }

  /** Reads a form. As it needs room until it is answered, each player can only have one at a time. */
  function formInTurn({ request, response }: Exchange, playerId: string, formPath: string) {
    return new Promise<FormData>((resolve) => {
      void forms.take(playerId, async () => {
        resolve(readForm(request, formPath))
        if (!response.closed) await new Promise<void>((done) => response.once('close', () => done()))
      })
    })
  }

  async function answer({ found, params }: Match, url: URL, exchange: Exchange) {
    const { request, response } = exchange
    const { account, player } = admit(found.options, request)
    const caller = account?.sub ?? request.socket.remoteAddress ?? ''
    countCall(found, caller)
    const { body: schema } = found.options
    const text = schema ? await readText(request) : ''
    await turns.take(caller, othersCalls) // or all that one player sends at once would come before everybody else's
    noteAnswer(caller, response)
    const given = parseJson(text)
    exchange.onBody?.(given)
    let formPath: string | undefined
    function form() {
      formPath = workPath()
      return player ? formInTurn(exchange, player.userId, formPath) : readForm(request, formPath)
    }
    const call = { params, query: url.searchParams, account, player, request, response, form }
    let result: unknown
    try {
      result = await found.handle({ ...call, body: schema && checkBody(schema, given) })
    } finally {
      if (formPath) await rm(formPath, { force: true })
    }
    if (result === HANDLED) return
    drain(request)
    if (result instanceof Reply) sendJson(response, result.status, result.body)
    else sendJson(response, result === undefined ? 204 : 200, result)
  }

  return { find, answer }
}

/** A key to sort routes by: fixed parts come before parameters, and these before wildcards. */
const opennessOf = ({ parts }: Route) =>
  parts.map((part) => (part.endsWith('*') ? 2 : part.startsWith(':') ? 1 : 0)).join('')

function matchParts(pattern: readonly string[], parts: readonly string[]): Record<string, string> | undefined {
  const takesRest = pattern.at(-1)?.endsWith('*')
  if (takesRest ? parts.length < pattern.length : parts.length !== pattern.length) return undefined
  const params: Record<string, string> = {}
  for (const [index, part] of pattern.entries()) {
    const given = parts[index] ?? ''
    if (part.endsWith('*')) params[part.slice(1, -1)] = parts.slice(index).map(decodePart).join('/')
    else if (part.startsWith(':')) params[part.slice(1)] = asStored(decodePart(given))
    else if (part !== given) return undefined
  }
  return params
}

const UUID = /^[\da-f]{8}(-[\da-f]{4}){3}-[\da-f]{12}$/i
/** Ids in links may be in capitals; they are stored in small letters. */
const asStored = (name: string) => (UUID.test(name) ? name.toLowerCase() : name)

function decodePart(part: string): string {
  try {
    return decodeURIComponent(part)
  } catch {
    throw new Refusal(400, 'BAD_PATH', 'The address is not readable')
  }
}

/**
 * Returns the body as the schema parses it. Throws a 400 if it doesn't fit. Give each list a `max`: to find out what is
 * wrong with each of a million items would take seconds.
 */
export function checkBody<Checked>(schema: z.ZodType<Checked>, body: unknown): Checked {
  const result = schema.safeParse(body ?? {})
  if (result.success) return result.data
  const [issue] = result.error.issues
  throw new Refusal(400, 'INVALID', `${issue?.path.join('.') || 'The body'}: ${issue?.message ?? 'not valid'}`)
}

export function sendJson(response: ServerResponse, status: number, body?: unknown): void {
  if (body === undefined) {
    response.writeHead(status).end()
    return
  }
  const text = JSON.stringify(body)
  response
    .writeHead(status, { 'Content-Type': 'application/json', 'Content-Length': Buffer.byteLength(text) })
    .end(text)
}
