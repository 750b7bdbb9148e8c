/**
 * A promise passed to `count` is tallied as running until it settles; then `end` stores its
 * outcome with the time, and `figures` reads what ended within 24 hours.
 */
export const DAY_MS = 24 * 3_600_000

export type JobCounts = ReturnType<typeof createJobCounts>

/** Counts the running jobs of one kind, and the results of the last day. */
export function createJobCounts(now: () => number) {
  let running = 0
  let ended: { at: number; isDone: boolean }[] = []

  function end(isDone: boolean) {
    running -= 1
    ended = [...ended.filter(({ at }) => at > now() - DAY_MS), { at: now(), isDone }]
  }

  return {
    async count<Result>(job: Promise<Result>): Promise<Result> {
      running += 1
      try {
        const result = await job
        end(true)
        return result
      } catch (error) {
        end(false)
        throw error
      }
    },
    figures() {
      // Filtered again, because `end` drops old entries only when another job ends.
      const lastDay = ended.filter(({ at }) => at > now() - DAY_MS)
      const done = lastDay.filter(({ isDone }) => isDone).length
      return { running, succeededLastDay: done, failedLastDay: lastDay.length - done }
    },
  }
}
