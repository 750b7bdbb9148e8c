import { refused } from '../../../shared/refused.ts'

/** One export at a time cuts clips: two would starve the machine, and a game may be running. */
export interface ExportRun {
  /** Answers "busy" while another runs, and "failed" for whatever goes wrong. */
  run<T>(
    label: string,
    task: (signal: AbortSignal) => Promise<T>,
  ): Promise<T | { ok: false; reason: 'busy' | 'failed' }>
  isRunning(): boolean
  /** Ends the running export, and waits until it has cleared away what it had begun. */
  stop(): Promise<void>
}

export function createExportRun(): ExportRun {
  let running: { abort: AbortController; ended: Promise<unknown> } | undefined

  return {
    async run(label, task) {
      if (running) return refused('busy')
      const abort = new AbortController()
      const result = Promise.resolve(abort.signal).then(task)
      running = { abort, ended: result.catch(() => undefined) }
      try {
        return await result
      } catch (error) {
        console.warn(`[export] ${label} failed`, error)
        return refused('failed')
      } finally {
        running = undefined
      }
    },
    isRunning: () => running !== undefined,
    async stop() {
      running?.abort.abort()
      await running?.ended
    },
  }
}
