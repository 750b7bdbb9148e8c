/** One line for all that is asked: each work begins once the one before it has ended, however that ended. */
export function createQueue() {
  let last: Promise<unknown> = Promise.resolve()
  return <Answer>(work: () => Promise<Answer> | Answer): Promise<Answer> => {
    const turn = last.then(work)
    last = turn.catch(() => {}) // whoever asked hears of it
    return turn
  }
}

/** Calls that come while one runs share the next run, which begins after it. */
export function oneAtATime<Answer>(run: () => Promise<Answer>, inTurn = createQueue()): () => Promise<Answer> {
  let next: Promise<Answer> | undefined
  return () =>
    (next ??= inTurn(() => {
      next = undefined
      return run()
    }))
}

/** A line for each thing: work on the same one runs in the order in which it was asked for. */
export interface Turns {
  /** Runs the work once all before it under this key has ended, however that ended. It must not wait for another turn. */
  take<T>(key: string, work: () => Promise<T> | T): Promise<T>
}

export function createTurns(): Turns {
  const last = new Map<string, Promise<unknown>>()

  return {
    take(key, work) {
      const turn = (last.get(key) ?? Promise.resolve()).then(work)
      const ended: Promise<unknown> = turn
        .catch(() => {}) // whoever has the turn hears of it
        .then(() => last.get(key) === ended && last.delete(key))
      last.set(key, ended)
      return turn
    },
  }
}
