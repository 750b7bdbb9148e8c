import { promiseTimeout } from '@vueuse/core'
import type { AskOptions } from './ask.ts'
import { failureText, httpStatusOf } from './http.ts'

const FULL = 20
const LONGEST_WAIT_MS = 5000

interface BatchQueueOptions<Entry> {
  /** Stands before its lines in the log. */
  name: string
  send(entries: readonly Entry[], options?: AskOptions): Promise<unknown>
  /**
   * With it, requests go out one after the other, and again after a passing failure. Without, everything is sent at
   * once, and never again.
   */
  pace?: {
    batchSize: number
    gapMs: number
    /** How many entries wait for another try at most; the oldest are dropped first. */
    kept: number
  }
}

/** The service is busy or out of reach; later it may take the same request. */
function isPassing(error: unknown) {
  const status = httpStatusOf(error)
  return status === undefined || status === 429 || status >= 500
}

/** Tells the service in few requests what happens often: when enough has come together, and when the page is left. */
export function createBatchQueue<Entry>({ name, send, pace }: BatchQueueOptions<Entry>) {
  const { batchSize = Infinity, gapMs = 0, kept = 0 } = pace ?? {}
  let waiting: Entry[] = []
  let sentAt = -Infinity
  let running: Promise<void> | undefined
  let next: Promise<void> | undefined
  let timer: ReturnType<typeof setInterval> | undefined

  async function sendBatch(): Promise<boolean> {
    const queue = waiting // `clear` begins another one, to which nothing returns
    const batch = queue.splice(0, batchSize)
    if (batch.length === 0) return false
    sentAt = performance.now()
    try {
      await send(batch)
      return true
    } catch (error) {
      const returns = pace !== undefined && isPassing(error)
      if (returns) queue.splice(0, 0, ...batch)
      if (returns) queue.splice(0, queue.length - kept)
      const what = pace && !returns ? 'batch rejected' : 'flush failed'
      console.warn(`${name} ${what}, events ${returns ? 're-queued' : 'dropped'}`, failureText(error))
      return false
    }
  }

  async function sendAll() {
    let isTaken = true
    while (isTaken && waiting.length > 0) {
      const pause = sentAt + gapMs - performance.now()
      if (pause > 0) await promiseTimeout(pause)
      isTaken = await sendBatch()
    }
  }

  /** Whoever calls this while entries are being sent waits for the next round, which all of them share. */
  async function flushInTurn(): Promise<void> {
    if (running) {
      next ??= running.then(() => {
        next = undefined
        return flushInTurn()
      })
      return next
    }
    running = sendAll().finally(() => (running = undefined))
    return running
  }

  const flush = pace ? flushInTurn : async () => void (await sendBatch())

  document.addEventListener('visibilitychange', () => {
    if (document.visibilityState !== 'hidden') return
    while (waiting.length > 0) send(waiting.splice(0, batchSize), { keepalive: true }).catch(() => {})
  })

  return {
    add(entry: Entry) {
      waiting.push(entry)
      timer ??= setInterval(flush, LONGEST_WAIT_MS)
      if (waiting.length >= FULL) void flush()
    },
    /** Never fails. */
    flush,
    clear() {
      waiting = []
    },
  }
}
