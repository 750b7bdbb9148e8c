/** Lets work on the same thing run in the order in which it was asked for. */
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
