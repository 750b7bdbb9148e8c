/** One edit a clip at a time. */
export interface EditLocks {
  isHeld(clipId: string): boolean
  /** Runs an edit while nobody else can begin one of the same clip. Nothing when one runs already. */
  run<T>(clipId: string, edit: (signal: AbortSignal) => Promise<T>): Promise<T> | undefined
  /** Waits for the running edit, if any. */
  ended(clipId: string): Promise<void>
  /** Stops the running edit, if any, and waits until it has let go of the clip. */
  cancel(clipId: string): Promise<void>
}

export function createEditLocks(): EditLocks {
  const running = new Map<string, { abort: AbortController; ended: Promise<unknown> }>()

  return {
    isHeld: (clipId) => running.has(clipId),
    run(clipId, edit) {
      if (running.has(clipId)) return undefined
      const abort = new AbortController()
      const result = Promise.resolve(abort.signal)
        .then(edit)
        .finally(() => running.delete(clipId))
      running.set(clipId, { abort, ended: result.catch(() => {}) })
      return result
    },
    async ended(clipId) {
      await running.get(clipId)?.ended
    },
    async cancel(clipId) {
      const edit = running.get(clipId)
      edit?.abort.abort()
      await edit?.ended
    },
  }
}
