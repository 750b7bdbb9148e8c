import type { IncomingMessage, ServerResponse } from 'node:http'
import { setTimeout as wait } from 'node:timers/promises'
import { z } from 'zod'
import { drain } from './http/body.ts'
import { notFound } from './http/refusal.ts'
import { route, sendJson, type Route } from './http/router.ts'
import type { Service } from './topics.ts'

/** Lets a test make the service misbehave, and look at what was asked of it. */
export interface Controls {
  routes: Route[]
  /** Logs a request. Returns a function that adds its JSON body once that has been read. */
  note(request: IncomingMessage, response: ServerResponse, routeName: string): ((body: unknown) => void) | undefined
  /** Returns true if it has answered the request itself, so that the route must not run. */
  interfere(request: IncomingMessage, response: ServerResponse, routeName: string): Promise<boolean>
}

const disturbance = z.object({
  /** As declared, for example `POST /api/cloud-clips/:cloudClipId/pin`. */
  route: z.string(),
  times: z.number().int().positive().default(1),
  /** The wait ends early with `calm`. */
  delayMs: z.number().nonnegative().default(0),
  status: z.number().int().min(400).max(599).optional(),
  body: z.unknown().optional(),
  /** Breaks the connection half way through the upload, or through the answer if there is no upload. */
  cutOff: z.boolean().default(false),
})

interface LoggedRequest {
  at: number
  route: string
  method: string
  url: string
  status: number
  signedIn: boolean
  body?: unknown
}

const MAX_LOGGED = 2000

export function createControls(service: Service, resetData: () => Promise<void>): Controls {
  const { people, posts, feed, config, notifications, gameClaims, tokens, grants, events, renderQuotes } = service
  const { pathlume, settings, now } = service
  let disturbances: z.infer<typeof disturbance>[] = []
  let delays = new AbortController()
  let log: LoggedRequest[] = []

  function calm() {
    disturbances = []
    delays.abort()
    delays = new AbortController()
  }

  function playerNamed(name: string) {
    const player = people.cards().find(({ displayName, userId }) => displayName === name || userId === name)
    if (!player) throw notFound(`player as ${name}`)
    return player
  }

  const routes = [
    route('POST /__test/disturb', { access: 'anyone', body: disturbance }, ({ body }) => void disturbances.push(body)),
    // Ends all disturbances, and lets go of requests that are being delayed.
    route('POST /__test/calm', { access: 'anyone' }, calm),
    route(
      'POST /__test/expire-tokens',
      { access: 'anyone', body: z.object({ refreshTokens: z.boolean().default(false) }) },
      ({ body }) => {
        tokens.expireAll()
        if (body.refreshTokens) grants.revoke()
      },
    ),
    route(
      'POST /__test/token-seconds',
      { access: 'anyone', body: z.object({ seconds: z.number().int().positive() }) },
      ({ body }) => {
        settings.tokenSeconds = body.seconds
      },
    ),
    route(
      'POST /__test/notify',
      {
        access: 'anyone',
        body: z.object({
          player: z.string(),
          type: z.string(),
          title: z.string().default(''),
          body: z.string().default(''),
          actor: z.string().optional(),
          metadata: z.record(z.string(), z.unknown()).default({}),
          /** Only passes through the stream and leaves no notification. */
          liveOnly: z.boolean().default(false),
        }),
      },
      ({ body: { player, actor, liveOnly, ...news } }) => {
        const { userId } = playerNamed(player)
        if (liveOnly) notifications.signal(userId, news.type, news.metadata)
        else notifications.notify(userId, { ...news, ...(actor && { actorId: playerNamed(actor).userId }) })
      },
    ),
    // What staff decide about a player's claim on a game.
    route(
      'POST /__test/game-claims/:claimId',
      {
        access: 'anyone',
        body: z.object({ status: z.enum(['APPROVED', 'REJECTED']), reviewNote: z.string().nullable().default(null) }),
      },
      ({ params, body }) => gameClaims.decide(params.claimId, body),
    ),
    // Gives the desktop program an order, as the player's AI assistant would from elsewhere.
    route(
      'POST /__test/assistant-order',
      {
        access: 'anyone',
        body: z.object({ player: z.string(), clipIds: z.array(z.string()).min(1), packId: z.string().optional() }),
      },
      ({ body: { player, clipIds, packId } }) => ({
        quoteId: renderQuotes.order(playerNamed(player).userId, clipIds, packId),
      }),
    ),
    route(
      'POST /__test/streams',
      { access: 'anyone', body: z.object({ state: z.enum(['dropped', 'silent', 'live']) }) },
      ({ body }) => {
        if (body.state === 'dropped') events.closeAll()
        else events.setSilent(body.state === 'silent')
      },
    ),
    route('GET /__test/streams', { access: 'anyone' }, () => ({ open: events.count() })),
    route(
      'PUT /__test/config/:key',
      { access: 'anyone', body: z.object({ value: z.string().nullable() }) },
      ({ params: { key }, body: { value } }) => {
        if (value === null) config.remove((row) => row.key === key)
        else config.put({ key, value })
        events.send('everybody', { name: 'version-floor', data: { key, value } })
      },
    ),
    // Sets what becomes of new posts. With PROCESSING, they stay in processing until a test sets something else, which
    // also applies to those waiting.
    route(
      'PUT /__test/posts',
      { access: 'anyone', body: z.object({ status: z.enum(['PROCESSING', 'FAILED', 'READY']) }) },
      ({ body: { status } }) => {
        settings.newPostStatus = status === 'READY' ? undefined : status
        if (status !== 'PROCESSING') posts.finishProcessing(settings.newPostStatus)
      },
    ),
    route(
      'PUT /__test/feed',
      {
        access: 'anyone',
        body: z.object({
          railState: z.enum(['DEGRADED', 'NEEDS_CONFIGURATION']).nullable(),
          empty: z.boolean().default(false),
        }),
      },
      ({ body: { railState, empty } }) => {
        settings.degradedFeed = railState === 'DEGRADED' ? (empty ? 'empty' : 'part') : undefined
        if (railState === 'NEEDS_CONFIGURATION') feed.forgetPreferences()
      },
    ),
    // What a player finds in the decks of games: the reason why they are empty, or how many games are left for today.
    route(
      'POST /__test/pathlume',
      {
        access: 'anyone',
        body: z.object({
          player: z.string(),
          /** With BUILDING, the service chooses the player's games anew. */
          pool: z.enum(['BUILDING', 'PENDING_SIGNALS', 'NO_INVENTORY']).optional(),
          remaining: z.number().int().nonnegative().optional(),
          resetsAt: z.iso.datetime().optional(),
        }),
      },
      ({ body: { player: name, pool, remaining, resetsAt } }) => {
        const player = playerNamed(name)
        if (pool) pathlume.setPool(player, pool === 'BUILDING' ? undefined : pool)
        if (remaining === undefined) return
        for (const deck of ['own', 'coop'] as const) pathlume.days.set(player, deck, remaining, resetsAt)
      },
    ),
    route('GET /__test/requests', { access: 'anyone' }, () => log),
    route('DELETE /__test/requests', { access: 'anyone' }, () => void (log = [])),
    route('POST /__test/reset', { access: 'anyone' }, () => {
      calm()
      log = []
      events.setSilent(false)
      settings.degradedFeed = undefined
      settings.newPostStatus = undefined
      return resetData()
    }),
  ]

  return {
    routes,
    note(request, response, routeName) {
      if (routeName.includes('/__test/')) return undefined
      const entry: LoggedRequest = {
        at: now(),
        route: routeName,
        method: request.method ?? '',
        url: request.url ?? '',
        status: 0,
        signedIn: request.headers.authorization !== undefined,
      }
      log = [...log, entry].slice(-MAX_LOGGED)
      response.on('close', () => (entry.status = response.statusCode))
      return (body) => (entry.body = body)
    },
    async interfere(request, response, routeName) {
      const match = disturbances.find((each) => each.route === routeName)
      if (!match) return false
      match.times -= 1
      disturbances = disturbances.filter(({ times }) => times > 0)
      if (match.delayMs) await wait(match.delayMs, undefined, { signal: delays.signal }).catch(() => {})
      if (match.cutOff) return cutOff(request, response)
      if (!match.status) return false
      drain(request)
      sendJson(response, match.status, match.body ?? { code: 'TEST', message: 'A test asked for this failure' })
      return true
    },
  }
}

/** Breaks an upload after half of its bytes; without an upload, lets half of the answer through. */
async function cutOff(request: IncomingMessage, response: ServerResponse): Promise<boolean> {
  const size = Number(request.headers['content-length'] ?? 0)
  if (request.method === 'PUT' && size > 0) {
    const { socket } = request
    let received = 0
    for await (const chunk of request) {
      received += chunk.length
      if (received >= size / 2) break
    }
    socket.destroy() // `request.destroy` has no effect once a small file has arrived completely
    return true
  }
  const write = response.write.bind(response)
  let sent = 0
  const writeHalf = (chunk: unknown) => {
    const bytes = Buffer.from(chunk as Uint8Array)
    const left = Math.floor(Number(response.getHeader('content-length') ?? bytes.length) / 2) - sent
    sent += bytes.length
    write(bytes.subarray(0, Math.max(left, 0)), () => {
      if (bytes.length >= left) response.destroy()
    })
    return true
  }
  response.write = writeHalf
  response.end = (chunk?: unknown) => {
    if (chunk) writeHalf(chunk)
    else response.destroy()
    return response
  }
  return false
}
