import { createHash, randomUUID } from 'node:crypto'
import { once } from 'node:events'
import { chmodSync, mkdirSync, rmSync } from 'node:fs'
import { connect, createServer, type Server, type Socket } from 'node:net'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { createInterface } from 'node:readline'
import { setTimeout as delay } from 'node:timers/promises'
import type { SingleInstance } from './runtime.ts'
import { leaveLetter, readLetters } from './start-letters.ts'

const ANSWER_MS = 3000
/** Two starts may clear away the same dead socket; after this time one of them has won. */
const SETTLE_MS = 60
const MAX_SOCKET_PATH = 100
const OWNER_ONLY = 0o700
const REFUSALS = new Set(['EPERM', 'EACCES'])

interface Greeting {
  /** Who asks; a start recognises itself by it. */
  from: string
  startArguments?: readonly string[]
}

/** Windows has named pipes, which are no files: they go with their program. */
function socketPlace(userData: string): { path: string; isFile: boolean } {
  const id = createHash('sha256').update(userData).digest('hex').slice(0, 24)
  if (process.platform === 'win32') return { path: `\\\\.\\pipe\\kestova-${id}`, isFile: false }
  const path = join(userData, 'instance.sock')
  if (path.length <= MAX_SOCKET_PATH) return { path, isFile: true }
  return { path: join(process.env['XDG_RUNTIME_DIR'] ?? tmpdir(), `kestova-${id}.sock`), isFile: true }
}

/** Clips, settings and the browser's pages lie there: other accounts stay out, also of a folder that let them in once. */
function makePrivateFolder(path: string) {
  mkdirSync(path, { recursive: true, mode: OWNER_ONLY })
  try {
    chmodSync(path, OWNER_ONLY)
  } catch (error) {
    console.warn('[runtime] other accounts may be able to read the user-data folder:', error)
  }
}

async function firstLine(socket: Socket) {
  // The reader passes on the socket's errors, also later ones. Without a listener, they would end the program.
  const lines = createInterface({ input: socket }).on('error', () => {})
  const [line] = (await once(lines, 'line', { signal: AbortSignal.timeout(ANSWER_MS) })) as [string]
  return line
}

/** One running program for each user-data folder: the first start listens on a socket there, later ones call it. */
export function createSingleInstance(
  userData: string,
  startArguments: readonly string[],
  ownFolder = '',
): SingleInstance {
  const { path, isFile } = socketPlace(userData)
  const self = `${randomUUID()} ${ownFolder}`
  const listeners = new Set<(startArguments: readonly string[]) => void>()
  /** Starts that came before anyone listened. */
  const early: (readonly string[])[] = []
  let server: Server | undefined
  let endLetters: (() => void) | undefined
  let runningFrom: string | undefined

  function hear(given: readonly string[]) {
    if (listeners.size === 0) early.push(given)
    for (const listener of listeners) listener(given)
  }

  async function answer(socket: Socket) {
    socket.on('error', () => {})
    try {
      const { startArguments: given, from } = JSON.parse(await firstLine(socket)) as Greeting
      socket.end(`${self}\n`)
      if (given && from !== self) hear(given)
    } catch {
      socket.destroy() // not from Kestova
    }
  }

  /** False when the place is taken. */
  async function listen() {
    const attempt = createServer((socket) => void answer(socket))
    attempt.listen({ path, exclusive: true })
    try {
      await once(attempt, 'listening')
    } catch (error) {
      if ((error as NodeJS.ErrnoException).code === 'EADDRINUSE') return false
      throw error
    }
    server = attempt.unref()
    process.once('exit', release)
    return true
  }

  /** Sends this start's arguments to the running instance, and answers its id. */
  async function callFirst(): Promise<string | undefined> {
    const socket = connect(path)
    try {
      await once(socket, 'connect')
    } catch (error) {
      return REFUSALS.has((error as NodeJS.ErrnoException).code ?? '') ? writeToFirst() : undefined
    }
    socket.on('error', () => {})
    if (!isFile) {
      socket.destroy() // another account may have opened this pipe, and must not get the arguments: a link may hold a sign-in
      return writeToFirst()
    }
    socket.write(`${JSON.stringify({ from: self, startArguments } satisfies Greeting)}\n`)
    const first = await firstLine(socket).catch(() => 'one that is too busy to answer')
    runningFrom = /^[\da-f-]{36} (.+)$/.exec(first)?.[1]
    socket.destroy()
    return first
  }

  /**
   * Writes the arguments to a file in the user-data folder, which only this user can read. If nobody reads it, no
   * instance is running.
   */
  const writeToFirst = async () =>
    (await leaveLetter(userData, startArguments)) ? 'one that reads its letters' : undefined

  function release() {
    endLetters?.()
    server?.close() // takes the socket file away
    server = undefined
  }

  async function isFirst() {
    // Not every Windows refuses a second listener on the same pipe.
    if (!isFile && (await callFirst())) return false
    if (await listen()) return true
    if (await callFirst()) return false
    if (!isFile)
      throw new Error('it runs already, maybe as an administrator, and does not answer. End it in the Task Manager.')
    // Deletes the socket that a killed instance has left.
    rmSync(path, { force: true })
    const isListening = await listen()
    await delay(SETTLE_MS)
    const first = await callFirst()
    if (isListening && (first === self || first === undefined)) return true
    server = undefined // not closed: that would take the other one's socket file away
    return false
  }

  return {
    async claim() {
      makePrivateFolder(userData)
      const isOnly = await isFirst()
      if (isOnly) endLetters = readLetters(userData, hear)
      return isOnly
    },
    runningFrom: () => runningFrom,
    release,
    onSecondStart(listener) {
      listeners.add(listener)
      for (const given of early.splice(0)) listener(given)
      return () => {
        listeners.delete(listener)
      }
    },
  }
}
