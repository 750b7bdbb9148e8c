const FIRST_RETRY_MS = 1_000
const LONGEST_RETRY_MS = 16_000
const MOST_RETRIES = 8

/** Runs one piece of work at a time. A request that comes during a run makes the work run once more. */
export interface ReconcileLoop {
  readonly isRunning: boolean
  /** Running, or about to run again by itself. */
  readonly isPending: boolean
  /** Ends when the work has caught up with every request. */
  request(): Promise<void>
  /** Runs the work again after 1, 2, 4, 8 and then every 16 seconds. False when it has been tried too often. */
  retry(options?: { endless: boolean }): boolean
  /** Runs the work again after a while, unless it is about to anyway. */
  requestIn(delayMs: number): void
  /** Something has changed: the next retry comes soon again. */
  resetRetries(): void
  /** No run begins by itself any more. */
  end(): void
}

export function createReconcileLoop(work: () => Promise<void>): ReconcileLoop {
  let running: Promise<void> | undefined
  let isAskedAgain = false
  let timer: NodeJS.Timeout | undefined
  let retries = 0
  let hasEnded = false

  async function run() {
    try {
      do {
        isAskedAgain = false
        await work()
      } while (isAskedAgain)
    } finally {
      running = undefined
    }
  }

  function request() {
    isAskedAgain = true
    running ??= run()
    return running
  }

  function requestIn(delayMs: number) {
    if (timer || hasEnded) return
    timer = setTimeout(() => {
      timer = undefined
      void request()
    }, delayMs)
  }

  function cancelTimer() {
    clearTimeout(timer)
    timer = undefined
  }

  return {
    get isRunning() {
      return running !== undefined
    },
    get isPending() {
      return running !== undefined || timer !== undefined
    },
    request,
    requestIn,
    retry({ endless } = { endless: false }) {
      if (timer || hasEnded) return true
      if (retries >= MOST_RETRIES && !endless) return false
      requestIn(Math.min(FIRST_RETRY_MS * 2 ** retries, LONGEST_RETRY_MS))
      retries += 1
      return true
    },
    resetRetries() {
      retries = 0
      cancelTimer()
    },
    end() {
      hasEnded = true
      cancelTimer()
    },
  }
}
