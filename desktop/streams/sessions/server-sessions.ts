import { setTimeout as wait } from 'node:timers/promises'
import { z } from 'zod'
import { defined } from '../../../shared/defined.ts'
import type { CallName } from '../../../shared/service/calls.ts'
import type { GameMoment, SessionUpdate, SocialMoment } from '../../../shared/service/streams.ts'
import { createSharedTasks } from '../../../shared/shared-tasks.ts'
import type { HostQuestion, ReadOptions, ServiceApi } from '../../service/service-api.ts'

/** The service may be away for a moment, or a new access token on its way. */
const RETRIES_MS = [2000, 10_000, 30_000]
const CREATION_PAUSE_MS = 60_000

/** A stream of the player's. */
export interface OwnStream {
  sessionClientId: string
  startedMs: number
}

const session = z.object({ streamSessionId: z.string().min(1) })
const archive = z
  .object({
    status: z.enum(['FOUND', 'PENDING', 'LIVE', 'NO_ARCHIVE', 'NOT_LINKED']),
    videoId: z
      .string()
      .regex(/^\d{1,32}$/)
      .nullable()
      .catch(null),
    createdAt: z.string().transform(Date.parse).pipe(z.number()).nullable().catch(null),
    durationSec: z.number().nullable().catch(null),
  })
  .refine(({ status, videoId }) => status !== 'FOUND' || videoId !== null)
  .transform(({ createdAt: createdAtMs, ...rest }) => ({ ...rest, createdAtMs }))

/** What the service knows of Twitch's own recording of a stream. */
export type TwitchArchive = z.infer<typeof archive>

/** The service's side of the player's streams. Nothing throws; what failed after some attempts answers nothing or false. */
export interface ServerSessions {
  /** The service's id of the stream, which it gives at the first call. */
  ensureSession(stream: OwnStream, obsVersion?: string): Promise<string | undefined>
  updateSession(stream: OwnStream, patch: SessionUpdate): Promise<boolean>
  postMoments(stream: OwnStream, moments: readonly GameMoment[]): Promise<boolean>
  replaceSocialMoments(stream: OwnStream, moments: readonly SocialMoment[]): Promise<boolean>
  /** Has the service fetch the markers that the streamer set on Twitch. */
  syncMarkers(stream: OwnStream): Promise<boolean>
  twitchArchive(stream: OwnStream): Promise<TwitchArchive | undefined>
}

const isTold = async (telling: Promise<object | undefined>) => (await telling) !== undefined

export function createServerSessions(options: {
  service: Pick<ServiceApi, 'call'>
  /** Whether the player who streamed is the one who is signed in: nobody else may hear of the stream. */
  mayReport: (sessionClientId: string) => boolean
  retriesMs?: readonly number[]
}): ServerSessions {
  const { service, mayReport, retriesMs = RETRIES_MS } = options
  const known = new Map<string, string>()
  const creations = createSharedTasks<string | undefined>()
  const failedAtMs = new Map<string, number>()

  /** Asks again after a while when that may help. Nothing comes back when the service refused, or stayed out of reach. */
  async function request<const Name extends CallName, Schema extends z.ZodType = z.ZodUndefined>(
    stream: OwnStream,
    name: Name,
    question: HostQuestion<Name>,
    reading?: ReadOptions<Name, Schema>,
  ) {
    for (const pauseMs of [...retriesMs, undefined]) {
      if (!mayReport(stream.sessionClientId)) {
        console.log('[stream-session] the player who streamed is not signed in; not reporting the stream')
        return undefined
      }
      const answer = await service.call(name, question, reading)
      if (answer.ok) return answer
      const { status, message } = answer
      const what = name.replace(':sessionId', known.get(stream.sessionClientId) ?? '')
      console.warn(`[stream-session] ${what} ${status ? `answered ${status}` : `failed: ${message}`}`)
      const isFinal = status > 0 && status < 500 && status !== 401
      if (isFinal || pauseMs === undefined) return undefined
      await wait(pauseMs, undefined, { ref: false })
    }
    return undefined
  }

  async function create(stream: OwnStream, obsVersion?: string) {
    const { sessionClientId, startedMs } = stream
    const startedAt = new Date(startedMs).toISOString()
    const body = defined({ clientSessionId: sessionClientId, startedAt, obsVersion })
    const answer = await request(stream, 'POST /api/stream-sessions', { body }, { answer: session })
    const id = answer?.body.streamSessionId
    if (id === undefined) failedAtMs.set(sessionClientId, Date.now())
    else known.set(sessionClientId, id)
    return id
  }

  async function ensureSession(stream: OwnStream, obsVersion?: string) {
    const { sessionClientId } = stream
    const id = known.get(sessionClientId)
    if (id !== undefined) return id
    if (Date.now() - (failedAtMs.get(sessionClientId) ?? -Infinity) < CREATION_PAUSE_MS) return undefined
    return creations.share(sessionClientId, () => create(stream, obsVersion))
  }

  async function tell<const Name extends CallName, Schema extends z.ZodType = z.ZodUndefined>(
    stream: OwnStream,
    name: Name,
    questionFor: (sessionId: string) => HostQuestion<Name>,
    reading?: ReadOptions<Name, Schema>,
  ) {
    const id = await ensureSession(stream)
    return id === undefined ? undefined : request(stream, name, questionFor(id), reading)
  }

  return {
    ensureSession,
    updateSession: (stream, body) =>
      isTold(tell(stream, 'PATCH /api/stream-sessions/:sessionId', (sessionId) => ({ sessionId, body }))),
    async postMoments(stream, moments) {
      if (moments.length === 0) return true
      const questionFor = (sessionId: string) => ({ sessionId, body: { moments } })
      return isTold(tell(stream, 'POST /api/stream-sessions/:sessionId/moments', questionFor))
    },
    replaceSocialMoments(stream, moments) {
      const questionFor = (sessionId: string) => ({ sessionId, body: { moments } })
      return isTold(tell(stream, 'POST /api/stream-sessions/:sessionId/social-moments', questionFor))
    },
    syncMarkers: (stream) =>
      isTold(tell(stream, 'POST /api/stream-sessions/:sessionId/markers/sync', (sessionId) => ({ sessionId }))),
    async twitchArchive(stream) {
      const name = 'POST /api/stream-sessions/:sessionId/twitch-archive'
      const answer = await tell(stream, name, (sessionId) => ({ sessionId, body: {} }), { answer: archive })
      return answer?.body
    },
  }
}
