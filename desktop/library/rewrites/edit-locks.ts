/** One edit a clip at a time. */
export interface EditLocks {
  isHeld(clipId: string): boolean
  /** Whether anything runs on the clip, be it an edit or work that only reads it. */
  isInUse(clipId: string): boolean
  /** Runs an edit while nobody else can begin one of the same clip. Nothing when one runs already. */
  run<T>(clipId: string, edit: (signal: AbortSignal) => Promise<T>): Promise<T> | undefined
  /**
   * Runs long work that only reads the clip's file, after the present edit has ended. The clip may be edited meanwhile,
   * but the signal ends the work when the clip is deleted.
   */
  read<T>(clipId: string, work: (signal: AbortSignal) => Promise<T>): Promise<T>
  /** Waits for the running edit, if any. */
  ended(clipId: string): Promise<void>
  /** Stops whatever runs on the clip, and waits until it has let go of it. */
  cancel(clipId: string): Promise<void>
}

interface Work {
  clipId: string
  abort: AbortController
  ended: Promise<unknown>
}

export function createEditLocks(): EditLocks {
  const edits = new Map<string, Work>()
  const readers = new Set<Work>()

  function start<T>(clipId: string, task: (signal: AbortSignal) => Promise<T>, forget: (work: Work) => void) {
    const abort = new AbortController()
    const result = Promise.resolve(abort.signal)
      .then(task)
      .finally(() => forget(work))
    const work: Work = { clipId, abort, ended: result.catch(() => {}) }
    return { result, work }
  }

  return {
    isHeld: (clipId) => edits.has(clipId),
    isInUse: (clipId) => edits.has(clipId) || [...readers].some((work) => work.clipId === clipId),
    run(clipId, edit) {
      if (edits.has(clipId)) return undefined
      const { result, work } = start(clipId, edit, () => edits.delete(clipId))
      edits.set(clipId, work)
      return result
    },
    read(clipId, task) {
      const edited = edits.get(clipId)?.ended
      const readIt = async (signal: AbortSignal) => {
        await edited
        return task(signal)
      }
      const { result, work } = start(clipId, readIt, (each) => readers.delete(each))
      readers.add(work)
      return result
    },
    async ended(clipId) {
      await edits.get(clipId)?.ended
    },
    async cancel(clipId) {
      const running = [...edits.values(), ...readers].filter((work) => work.clipId === clipId)
      for (const { abort } of running) abort.abort()
      await Promise.all(running.map(({ ended }) => ended))
    },
  }
}
