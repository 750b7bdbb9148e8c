import { shallowRef } from 'vue'

/** The items on which something runs just now. */
export function useIdSet() {
  const ids = shallowRef<ReadonlySet<string>>(new Set())

  return {
    has: (id: string) => ids.value.has(id),
    /** Answers nothing when the same already runs for that id. */
    async during<Result>(id: string, run: () => Promise<Result>): Promise<Result | undefined> {
      if (ids.value.has(id)) return undefined
      ids.value = new Set([...ids.value, id])
      try {
        return await run()
      } finally {
        ids.value = new Set([...ids.value].filter((each) => each !== id))
      }
    },
  }
}
