/*
 * Turns a pair of byte streams into typed commands and events of the browser's remote protocol. A
 * command goes out under a fresh number, and its promise waits until a message with that number
 * settles it; a message without a number is an event for the listeners of its session. The
 * sessions share one pipe, one counter and one table of waiting commands. When the incoming stream
 * closes, what still waits is rejected and later commands fail at once.
 */
import type { Protocol } from 'devtools-protocol'
import type { ProtocolMapping } from 'devtools-protocol/types/protocol-mapping.js'
import type { Readable, Writable } from 'node:stream'
import type { Unsubscribe } from '../runtime.ts'

type Commands = ProtocolMapping.Commands
type Events = ProtocolMapping.Events
type Parameters<Method extends keyof Commands> = Commands[Method]['paramsType'][0]

export type { Protocol }

/** A line to the browser itself, or to one of its pages. */
export interface DevtoolsSession {
  send<Method extends keyof Commands>(
    method: Method,
    parameters?: Parameters<Method>,
  ): Promise<Commands[Method]['returnType']>
  on<Event extends keyof Events>(event: Event, listener: (detail: Events[Event][0]) => void): Unsubscribe
}

export interface Devtools extends DevtoolsSession {
  session(id: string): DevtoolsSession
  /** Resolves when the browser has gone. */
  readonly closed: Promise<void>
  readonly isClosed: boolean
}

interface Message {
  id?: number
  method?: string
  params?: unknown
  result?: unknown
  error?: { message: string }
  sessionId?: string
}

interface Waiting {
  method: string
  resolve: (result: never) => void
  reject: (error: Error) => void
}

/** Speaks the browser's remote protocol over its pipe: JSON texts, each ended by a zero byte. */
export function createDevtools(toBrowser: Writable, fromBrowser: Readable): Devtools {
  const waiting = new Map<number, Waiting>()
  /** The listeners by session and event. The browser's own session has the id ''. */
  const listeners = new Map<string, Map<string, Set<(detail: never) => void>>>()
  let lastId = 0
  let gone = false

  function receive(message: Message) {
    if (message.id === undefined) {
      const { sessionId = '', method = '', params } = message
      for (const listener of listeners.get(sessionId)?.get(method) ?? []) listener(params as never)
      // Comes after the listeners, so they still hear of the detachment; without it the ended
      // session's entries would stay in the map.
      if (method === 'Target.detachedFromTarget') listeners.delete((params as { sessionId: string }).sessionId)
      return
    }
    const request = waiting.get(message.id)
    waiting.delete(message.id)
    if (message.error) request?.reject(new Error(`${request.method}: ${message.error.message}`))
    else request?.resolve(message.result as never)
  }

  let parts: Buffer[] = []
  fromBrowser.on('data', (chunk: Buffer) => {
    let start = 0
    // A chunk may hold several messages or a part of one. With the bytes `{}`, zero, `{"i` the
    // first round ends at 2, passes on `{}` and sets `start` to 3; the last three bytes wait in
    // `parts`.
    for (let end = chunk.indexOf(0); end >= 0; end = chunk.indexOf(0, start)) {
      parts.push(chunk.subarray(start, end))
      // Joined before decoding, as a chunk may end in the middle of a UTF-8 character.
      const text = Buffer.concat(parts).toString()
      parts = []
      start = end + 1
      receive(JSON.parse(text) as Message)
    }
    if (start < chunk.length) parts.push(chunk.subarray(start))
  })

  const closed = new Promise<void>((resolve) => {
    fromBrowser.once('close', () => {
      gone = true
      for (const { reject, method } of waiting.values()) reject(new Error(`${method}: the browser has gone`))
      waiting.clear()
      resolve()
    })
  })
  // A pipe that breaks is the browser's end, which `closed` tells.
  toBrowser.on('error', () => {})
  fromBrowser.on('error', () => {})

  const session = (sessionId = ''): DevtoolsSession => ({
    send(method, parameters) {
      if (gone) return Promise.reject(new Error(`${method}: the browser has gone`))
      const id = ++lastId
      return new Promise((resolve, reject) => {
        // Entered before the write, so that the answer finds its entry.
        waiting.set(id, { method, resolve, reject })
        toBrowser.write(
          `${JSON.stringify({ id, method, params: parameters ?? {}, ...(sessionId && { sessionId }) })}\0`,
        )
      })
    },
    on(event, listener) {
      const events = listeners.get(sessionId) ?? new Map<string, Set<(detail: never) => void>>()
      // A set calls a listener once, even if it was added twice.
      const own = events.get(event) ?? new Set()
      listeners.set(sessionId, events.set(event, own.add(listener)))
      return () => {
        own.delete(listener)
      }
    },
  })

  return {
    ...session(),
    session,
    closed,
    // A getter, since a plain property would keep the value from the start.
    get isClosed() {
      return gone
    },
  }
}
