type Job = (signal: AbortSignal) => Promise<void>

/** Work on recordings, one piece at a time: each may keep the disk busy for minutes. */
export interface ImportQueue {
  /** Answers once the job has ended, however it ended. */
  add(vodId: string, job: Job): Promise<void>
  isWorkingOn(vodId: string): boolean
  /** Ends the running job if it is on this recording, and waits until it has let go of the files. */
  cancel(vodId: string): Promise<void>
  /** Ends the running job; the others never begin. */
  stop(): void
}

export function createImportQueue(): ImportQueue {
  const stopping = new AbortController()
  let running: { vodId: string; abort: AbortController; ended: Promise<void> } | undefined
  let last: Promise<void> = Promise.resolve()

  async function run(vodId: string, job: Job) {
    if (stopping.signal.aborted) return
    const abort = new AbortController()
    const ended = job(AbortSignal.any([abort.signal, stopping.signal])).catch((error: unknown) =>
      console.warn(`[vod] work on ${vodId} failed`, error),
    )
    running = { vodId, abort, ended }
    await ended
    running = undefined
  }

  return {
    add(vodId, job) {
      last = last.then(() => run(vodId, job))
      return last
    },
    isWorkingOn: (vodId) => running?.vodId === vodId,
    async cancel(vodId) {
      if (running?.vodId !== vodId) return
      running.abort.abort()
      await running.ended
    },
    stop: () => stopping.abort(),
  }
}
