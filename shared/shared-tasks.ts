/** Runs one task at a time for each key. Asking for a task that is already running returns its result. */
export interface SharedTasks<T> {
  has(key: string): boolean
  share(key: string, task: () => Promise<T>): Promise<T>
}

export function createSharedTasks<T>(): SharedTasks<T> {
  const running = new Map<string, Promise<T>>()
  return {
    has: (key) => running.has(key),
    share(key, task) {
      const known = running.get(key)
      if (known) return known
      const result = task().finally(() => running.delete(key))
      running.set(key, result)
      return result
    },
  }
}
