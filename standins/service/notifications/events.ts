import type { ServerResponse } from 'node:http'

/** The open connections over which clients receive events. */
export interface EventStreams {
  /**
   * Keeps the response open as a stream of events, until either side closes it. Each player has room for many windows
   * and devices; then the oldest is closed.
   */
  open(userId: string, response: ServerResponse): void
  sendTo(response: ServerResponse, event: StreamEvent): void
  /** Sends an event to all connections of a player, or to everybody. */
  send(userId: string | 'everybody', event: StreamEvent): void
  closeAll(): void
  /** Stops sending anything, even the regular signs of life. The connections stay open. */
  setSilent(silent: boolean): void
  count(): number
}

interface StreamEvent {
  id?: string
  /** The name of the event. Notifications have none. */
  name?: string
  data: unknown
}

const HEARTBEAT_MS = 25_000
const MOST_OF_A_PLAYER = 50
/** A client that leaves more than this unread is closed. Thousands of events that are sent at once take less. */
const MOST_UNREAD_BYTES = 5_000_000

function frame({ id, name, data }: StreamEvent) {
  const lines = [id && `id: ${id}`, name && `event: ${name}`, `data: ${JSON.stringify(data)}`]
  return `${lines.filter(Boolean).join('\n')}\n\n`
}

export function createEventStreams(): EventStreams {
  const streams = new Set<{ userId: string; response: ServerResponse }>()
  let silent = false

  function write(text: string, userId: string | 'everybody') {
    if (silent) return
    for (const { response, ...stream } of streams) {
      if (userId !== 'everybody' && stream.userId !== userId) continue
      if (response.writableLength > MOST_UNREAD_BYTES) response.destroy()
      else response.write(text)
    }
  }

  const heartbeat = setInterval(() => write(': still here\n\n', 'everybody'), HEARTBEAT_MS)
  heartbeat.unref()

  return {
    open(userId, response) {
      if (response.closed) return // while the request waited for its turn
      const own = [...streams].filter((stream) => stream.userId === userId)
      for (const { response: oldest } of own.slice(0, 1 - MOST_OF_A_PLAYER)) oldest.destroy()
      const stream = { userId, response }
      response.writeHead(200, {
        'Content-Type': 'text/event-stream',
        'Cache-Control': 'no-cache, no-transform',
        'X-Accel-Buffering': 'no',
      })
      response.write(': welcome\n\n')
      streams.add(stream)
      response.on('close', () => streams.delete(stream))
    },
    sendTo(response, event) {
      if (!silent) response.write(frame(event))
    },
    send: (userId, event) => write(frame(event), userId),
    closeAll() {
      for (const { response } of streams) response.destroy()
    },
    setSilent(value) {
      silent = value
    },
    count: () => streams.size,
  }
}
