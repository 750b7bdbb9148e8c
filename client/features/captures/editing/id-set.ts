import { shallowRef } from 'vue'

/** The ids of items that something is being done with. */
export function useIdSet() {
  const ids = shallowRef<ReadonlySet<string>>(new Set())

  return {
    has: (id: string) => ids.value.has(id),
    /** Returns undefined if something is already running for that id. */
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
