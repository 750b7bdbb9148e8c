import { useThrottleFn } from '@vueuse/core'
import type { ShallowRef } from 'vue'

/**
 * Each change sorts and groups the whole list again. Doing this for each of hundreds of deletions would freeze the
 * page.
 */
const STEP_MS = 250

/** Removes items from a list: at once or, while many are being removed, a few times a second. */
export function useRemovals<Item extends { id: string }>(list: ShallowRef<readonly Item[]>) {
  const removedAt = new Map<string, number>()
  const leaving = new Set<string>()
  let crowds = 0

  function takeOff() {
    if (leaving.size > 0) list.value = list.value.filter(({ id }) => !leaving.has(id))
    leaving.clear()
  }
  const takeOffSoon = useThrottleFn(takeOff, STEP_MS, true)

  return {
    remove(id: string) {
      removedAt.set(id, performance.now())
      leaving.add(id)
      if (crowds > 0) void takeOffSoon()
      else takeOff()
    },
    /** Use it around work that removes many items. */
    async during<Answer>(work: () => Promise<Answer>): Promise<Answer> {
      crowds += 1
      try {
        return await work()
      } finally {
        crowds -= 1
        takeOff()
      }
    },
    /** Filters an answer that may still contain items removed since it was requested. */
    without: (listed: readonly Item[], askedAt: number) =>
      listed.filter(({ id }) => (removedAt.get(id) ?? -Infinity) < askedAt),
  }
}
