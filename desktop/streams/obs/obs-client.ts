/*
 * Wraps a single OBS websocket connection so that requests and events arrive already parsed by the
 * schemas of the protocol tables. The abort signal `ended` ties the parts together: a lost
 * connection or `close` fires it, which turns `isOpen` false and fails the requests still waiting.
 * `connect` has to succeed before requests are of use, and a client whose attempt failed is
 * finished, so each new attempt needs a new client.
 */
import { setTimeout as delay } from 'node:timers/promises'
import { EventSubscription, type OBSRequestTypes, OBSWebSocket, OBSWebSocketError } from 'obs-websocket-js/json'
import { messageOf } from '../../../shared/message-of.ts'
import {
  type ObsAnswer,
  obsAnswers,
  type ObsEvent,
  type ObsEventData,
  obsEvents,
  type ObsRequest,
} from './obs-protocol.ts'

/** One connection to OBS. After its end there are no more events, and all requests fail. */
export interface ObsClient {
  /**
   * Tells only that the client has not ended, so it is already true before `connect` has
   * succeeded.
   */
  readonly isOpen: boolean
  /** Answers the version of OBS's websocket server, or fails with an `ObsConnectError`. */
  connect(): Promise<string>
  call<Request extends ObsRequest>(request: Request, data?: OBSRequestTypes[Request]): Promise<ObsAnswer<Request>>
  on<Event extends ObsEvent>(event: Event, listener: (data: ObsEventData<Event>) => void): () => void
  close(): void
}

/** Why a connection failed or ended. */
export type ObsConnectFailure = 'socket' | 'auth' | 'protocol' | 'closed'

export class ObsConnectError extends Error {
  readonly kind: ObsConnectFailure

  constructor(kind: ObsConnectFailure, message: string) {
    super(message)
    this.name = 'ObsConnectError'
    this.kind = kind
  }
}

export interface ObsClientOptions {
  port: number
  password: string | null
  /** An established connection ended, not by `close`. */
  onLost: (kind: ObsConnectFailure, code: number) => void
}

const CONNECT_LIMIT_MS = 8000
const ANSWER_LIMIT_MS = 10_000
const FIRST_CODE_OF_OBS = 4000
const WRONG_PASSWORD_CODE = 4009

const SUBSCRIPTIONS =
  EventSubscription.General |
  EventSubscription.Config |
  EventSubscription.Scenes |
  EventSubscription.Outputs |
  EventSubscription.SceneItems |
  EventSubscription.SceneItemTransformChanged

/**
 * The password code is tested first because it also lies in OBS's own range. 4009 gives 'auth',
 * 4010 gives 'protocol', and 1006 gives whatever the caller passed as `otherwise`.
 */
function classifyObsClose(code: number, otherwise: 'socket' | 'closed'): ObsConnectFailure {
  if (code === WRONG_PASSWORD_CODE) return 'auth'
  return code >= FIRST_CODE_OF_OBS ? 'protocol' : otherwise
}

export function createObsClient({ port, password, onLost }: ObsClientOptions): ObsClient {
  const socket = new OBSWebSocket()
  const ended = new AbortController()

  socket.on('ConnectionClosed', ({ code }) => {
    // Before identification the failure belongs to the promise of `connect`. Calling `onLost` as
    // well would report one failure twice.
    if (!socket.identified) return // then `connect` fails
    ended.abort()
    onLost(classifyObsClose(code, 'closed'), code)
  })

  /** Waits for an answer no longer than that, nor longer than the connection lasts. */
  async function within<T>(limitMs: number, answer: Promise<T>, late: string): Promise<T> {
    // Ends the timer once the race is decided, so an answered request doesn't leave one running
    // for up to ten seconds. The rejection this causes in `limit` is harmless, since the race
    // already handles it.
    const settled = new AbortController()
    const limit = delay(limitMs, undefined, { signal: AbortSignal.any([ended.signal, settled.signal]) }).then(
      () => Promise.reject(new Error(late)),
      () => Promise.reject(new Error('OBS connection closed')),
    )
    try {
      return await Promise.race([answer, limit])
    } finally {
      settled.abort()
    }
  }

  function close() {
    ended.abort()
    // Listeners go before the socket is closed, so a deliberate end never reaches `onLost`. This
    // also drops those added through `on`.
    socket.removeAllListeners()
    void socket.disconnect()
  }

  return {
    get isOpen() {
      return !ended.signal.aborted
    },
    async connect() {
      try {
        const connecting = socket.connect(`ws://127.0.0.1:${port}`, password ?? undefined, {
          eventSubscriptions: SUBSCRIPTIONS,
        })
        const { obsWebSocketVersion } = await within(CONNECT_LIMIT_MS, connecting, 'Timed out connecting to OBS')
        return obsWebSocketVersion
      } catch (error) {
        // After a timeout the socket may still be connecting. Closing it keeps a late success from
        // leaving a connection that nobody holds.
        close()
        // Running out of time throws a plain error and so counts as 'socket', while a close with
        // 4009 becomes 'auth'.
        const kind = error instanceof OBSWebSocketError ? classifyObsClose(error.code, 'socket') : 'socket'
        throw new ObsConnectError(kind, messageOf(error) || 'OBS closed the connection')
      }
    },
    async call(request, data) {
      const answer = await within(ANSWER_LIMIT_MS, socket.call(request, data), `${request} timed out`)
      // An answer that doesn't fit its schema rejects the call, just like a failed request.
      return obsAnswers[request].parse(answer) as ObsAnswer<typeof request>
    },
    on(event, listener) {
      const hear = (data: unknown) => {
        // The library would swallow what is thrown here.
        try {
          listener(obsEvents[event].parse(data) as ObsEventData<typeof event>)
        } catch (error) {
          console.warn(`[obs] ${event} was not handled:`, error)
        }
      }
      socket.on(event, hear)
      return () => void socket.off(event, hear)
    },
    close,
  }
}
