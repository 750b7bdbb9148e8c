/** A queue: each task begins when the one before it has ended, also if that has failed. */
export function createQueue() {
  let last: Promise<unknown> = Promise.resolve()
  return <Answer>(work: () => Promise<Answer> | Answer): Promise<Answer> => {
    const turn = last.then(work)
    last = turn.catch(() => {}) // the caller gets the error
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

/** A queue for each key: tasks with the same key run one after another, others at the same time. */
export interface Turns {
  /**
   * Runs the task after all earlier ones with the same key, also if those have failed. It must not wait for another
   * turn itself, as the two might wait for each other for ever.
   */
  take<T>(key: string, work: () => Promise<T> | T): Promise<T>
}

export function createTurns(): Turns {
  const last = new Map<string, Promise<unknown>>()

  return {
    take(key, work) {
      const turn = (last.get(key) ?? Promise.resolve()).then(work)
      const ended: Promise<unknown> = turn
        .catch(() => {}) // that task's caller gets the error
        .then(() => last.get(key) === ended && last.delete(key))
      last.set(key, ended)
      return turn
    },
  }
}
