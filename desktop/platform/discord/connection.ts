/*
 * Talks to the Discord that runs on this machine through its local pipe. The first pipe that
 * accepts is used, and callers get the connection only after the handshake was answered with
 * READY. Incoming bytes pass through the frame reader to `take`, which finds the waiting request
 * by its nonce in the shared `waiting` map. Socket errors, corrupt frames, close frames and a
 * failed handshake lead to `end`, which rejects what still waits and tells the listeners.
 */
import { randomUUID } from 'node:crypto'
import { connect, type Socket } from 'node:net'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { z } from 'zod'
import { createFrameReader, encodeFrame, Opcode, type Frame } from './frames.ts'

const ANSWER_TIMEOUT_MS = 5_000

/** The places where a running Discord listens, in the order in which they are tried. */
function discordPipes(): readonly string[] {
  const folder = process.env['XDG_RUNTIME_DIR'] ?? tmpdir()
  // Digits 0 to 9: with `/run/user/1000` as the folder, the first path is
  // `/run/user/1000/discord-ipc-0`.
  return Array.from({ length: 10 }, (_, digit) =>
    process.platform === 'win32' ? `\\\\?\\pipe\\discord-ipc-${digit}` : join(folder, `discord-ipc-${digit}`),
  )
}

export interface DiscordActivity {
  type: 0
  details: string
  timestamps: { start: number }
  assets: { large_image: string; large_text: string }
  buttons: readonly { label: string; url: string }[]
  instance: false
}

export interface DiscordConnection {
  /** Shows the activity on the player's profile; without one, shows none. */
  setActivity(activity?: DiscordActivity): Promise<void>
  close(): void
  /** Called once, at once when the connection has already ended. */
  onClose(listener: (reason: string) => void): void
}

interface DiscordConnectionOptions {
  applicationId: string
  pipes?: readonly string[]
  timeoutMs?: number
  pid?: number
}

const reply = z.object({
  cmd: z.string().optional(),
  evt: z.string().nullish(),
  nonce: z.string().nullish(),
  message: z.string().optional(),
  data: z.object({ message: z.string().optional() }).nullish(),
})

interface Waiting {
  settle(error?: Error): void
}

/** Connects to the Discord that runs on this machine and waits until it is ready. */
export async function openDiscordConnection({
  applicationId,
  pipes = discordPipes(),
  timeoutMs = ANSWER_TIMEOUT_MS,
  pid = process.pid,
}: DiscordConnectionOptions): Promise<DiscordConnection> {
  const socket = await connectFirst(pipes, timeoutMs)
  // Requests without an answer yet, by nonce, or by HANDSHAKE for the first one. `settle` removes
  // its own entry.
  const waiting = new Map<string, Waiting>()
  const closeListeners: ((reason: string) => void)[] = []
  let endedBecause: string | undefined

  function end(reason: string) {
    // Destroying the socket raises its close event, which comes back here. The first reason is
    // kept and the second call does nothing.
    if (endedBecause !== undefined) return
    endedBecause = reason
    for (const { settle } of waiting.values()) settle(new Error(reason))
    socket.destroy()
    // Taking the listeners out of the list while calling them keeps each registration to a single
    // call.
    for (const listener of closeListeners.splice(0)) listener(reason)
  }

  /** Resolves once the answer of this name has come. */
  function answerTo(name: string, lateMessage: string) {
    return new Promise<void>((resolve, reject) => {
      const settle = (error?: Error) => {
        clearTimeout(timer)
        waiting.delete(name)
        if (error) reject(error)
        else resolve()
      }
      // After the time limit the entry is gone, so an answer that comes later finds nothing to
      // settle.
      const timer = setTimeout(() => settle(new Error(lateMessage)), timeoutMs)
      waiting.set(name, { settle })
    })
  }

  function take({ opcode, payload }: Frame) {
    // Answered before the payload is checked, since it goes back as it came. A payload that was
    // not JSON is undefined, which cannot be encoded, so null is sent.
    if (opcode === Opcode.ping) return void socket.write(encodeFrame(Opcode.pong, payload ?? null))
    const { data: answer } = reply.safeParse(payload)
    // Ends the connection even when the payload does not fit the schema; the reason is then the
    // general text.
    if (opcode === Opcode.close) return end(answer?.data?.message ?? answer?.message ?? 'Discord closed the connection')
    if (opcode !== Opcode.frame || !answer) return
    if (answer.cmd === 'DISPATCH' && answer.evt === 'READY') return waiting.get(HANDSHAKE)?.settle()
    const refused =
      answer.evt === 'ERROR' ? new Error(answer.data?.message ?? 'Discord refused the request') : undefined
    // An answer without a nonce looks for the empty name, which no request has, and is ignored.
    waiting.get(answer.nonce ?? '')?.settle(refused)
  }

  const read = createFrameReader(take)
  socket.on('data', (chunk: Buffer) => {
    try {
      read(chunk)
    } catch (error) {
      // An exception from the reader would otherwise escape the event handler. After a corrupt
      // length the start of the next frame is unknown, so the connection cannot go on.
      end(error instanceof Error ? error.message : 'a Discord frame could not be handled')
    }
  })
  socket.on('error', () => end('the Discord connection closed'))
  socket.on('close', () => end('the Discord connection closed'))

  const ready = answerTo(HANDSHAKE, 'Discord did not answer the handshake')
  socket.write(encodeFrame(Opcode.handshake, { v: 1, client_id: applicationId }))
  try {
    await ready
  } catch (error) {
    // Closes the socket after a timeout; if the connection had already ended, this changes
    // nothing.
    end((error as Error).message)
    throw error
  }

  return {
    async setActivity(activity) {
      if (endedBecause !== undefined) throw new Error('the Discord connection is closed')
      const nonce = randomUUID()
      const answered = answerTo(nonce, 'Discord did not answer SET_ACTIVITY')
      // Without an activity the key is left out, as in `{ pid: 77 }`, which clears what was shown.
      const args = { pid, ...(activity && { activity }) }
      socket.write(encodeFrame(Opcode.frame, { cmd: 'SET_ACTIVITY', args, nonce }))
      await answered
    },
    close: () => end('closed by Kestova'),
    onClose(listener) {
      if (endedBecause === undefined) closeListeners.push(listener)
      else listener(endedBecause)
    },
  }
}

/** The name for the answer to the handshake. Requests have other names. */
const HANDSHAKE = 'handshake'

async function connectFirst(pipes: readonly string[], timeoutMs: number): Promise<Socket> {
  // One after another, so the earliest pipe in the list wins. Each may take up to `timeoutMs`.
  for (const pipe of pipes) {
    const socket = await tryPipe(pipe, timeoutMs)
    if (socket) return socket
  }
  throw new Error('Discord is not running')
}

function tryPipe(pipe: string, timeoutMs: number) {
  return new Promise<Socket | undefined>((answer) => {
    const socket = connect(pipe)
    // Resolves with undefined instead of rejecting, so that `connectFirst` goes on to the next
    // pipe.
    const giveUp = () => {
      clearTimeout(timer)
      socket.destroy()
      answer(undefined)
    }
    const timer = setTimeout(giveUp, timeoutMs)
    socket.once('error', giveUp)
    socket.once('connect', () => {
      clearTimeout(timer)
      socket.off('error', giveUp)
      answer(socket)
    })
  })
}
