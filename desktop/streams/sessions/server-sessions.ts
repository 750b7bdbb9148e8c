import { setTimeout as wait } from 'node:timers/promises'
import { z } from 'zod'
import { defined } from '../../../shared/defined.ts'
import { createSharedTasks } from '../../../shared/shared-tasks.ts'
import { apiPath, type ServiceApi } from '../../service/service-api.ts'

/** The service may be away for a moment, or a new access token on its way. */
const RETRIES_MS = [2000, 10_000, 30_000]
const CREATION_PAUSE_MS = 60_000

/** A stream of the player's. */
export interface OwnStream {
  sessionClientId: string
  startedMs: number
}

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
  updateSession(stream: OwnStream, patch: object): Promise<boolean>
  postMoments(stream: OwnStream, moments: readonly object[]): Promise<boolean>
  replaceSocialMoments(stream: OwnStream, moments: readonly object[]): Promise<boolean>
  /** Has the service fetch the markers that the streamer set on Twitch. */
  syncMarkers(stream: OwnStream): Promise<boolean>
  twitchArchive(stream: OwnStream): Promise<TwitchArchive | undefined>
}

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

  /** The answer's body; nothing when the service refused, or stayed out of reach. */
  async function request(stream: OwnStream, method: 'POST' | 'PATCH', path: string, json: object) {
    for (const pauseMs of [...retriesMs, undefined]) {
      if (!mayReport(stream.sessionClientId)) {
        console.log('[stream-session] the player who streamed is not signed in; not reporting the stream')
        return undefined
      }
      const answer = await service.call(method, path, { json })
      if (answer.ok) return answer.body ?? {}
      const { status, message } = answer
      console.warn(`[stream-session] ${method} ${path} ${status ? `answered ${status}` : `failed: ${message}`}`)
      const isFinal = status > 0 && status < 500 && status !== 401
      if (isFinal || pauseMs === undefined) return undefined
      await wait(pauseMs, undefined, { ref: false })
    }
    return undefined
  }

  async function create(stream: OwnStream, obsVersion?: string) {
    const { sessionClientId, startedMs } = stream
    const startedAt = new Date(startedMs).toISOString()
    const session = defined({ clientSessionId: sessionClientId, startedAt, obsVersion })
    const answer = await request(stream, 'POST', '/api/stream-sessions', session)
    const { data } = z.object({ streamSessionId: z.string().min(1) }).safeParse(answer)
    if (data) known.set(sessionClientId, data.streamSessionId)
    else failedAtMs.set(sessionClientId, Date.now())
    return data?.streamSessionId
  }

  async function ensureSession(stream: OwnStream, obsVersion?: string) {
    const { sessionClientId } = stream
    const id = known.get(sessionClientId)
    if (id !== undefined) return id
    if (Date.now() - (failedAtMs.get(sessionClientId) ?? -Infinity) < CREATION_PAUSE_MS) return undefined
    return creations.share(sessionClientId, () => create(stream, obsVersion))
  }

  async function send(stream: OwnStream, method: 'POST' | 'PATCH', below: string, json: object) {
    const id = await ensureSession(stream)
    return id === undefined ? undefined : request(stream, method, apiPath`/api/stream-sessions/${id}` + below, json)
  }
  const sent = async (...call: Parameters<typeof send>) => (await send(...call)) !== undefined

  return {
    ensureSession,
    updateSession: (stream, patch) => sent(stream, 'PATCH', '', patch),
    postMoments: async (stream, moments) => moments.length === 0 || sent(stream, 'POST', '/moments', { moments }),
    replaceSocialMoments: (stream, moments) => sent(stream, 'POST', '/social-moments', { moments }),
    syncMarkers: (stream) => sent(stream, 'POST', '/markers/sync', {}),
    twitchArchive: async (stream) => archive.safeParse(await send(stream, 'POST', '/twitch-archive', {})).data,
  }
}
