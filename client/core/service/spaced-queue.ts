import { promiseTimeout } from '@vueuse/core'

export type RunSpaced = <Result>(task: () => Promise<Result>) => Promise<Result>

/** Runs tasks one at a time, with a pause between the end of one and the start of the next. */
export function createSpacedQueue(gapMs: number): RunSpaced {
  let last: Promise<unknown> = Promise.resolve()
  let endedAt = -Infinity

  return (task) => {
    const turn = last.then(async () => {
      const pause = endedAt + gapMs - performance.now()
      if (pause > 0) await promiseTimeout(pause)
      try {
        return await task()
      } finally {
        endedAt = performance.now()
      }
    })
    last = turn.catch(() => {})
    return turn
  }
}
