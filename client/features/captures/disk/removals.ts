import { useThrottleFn } from '@vueuse/core'
import type { ShallowRef } from 'vue'

/** Each change of the list sorts and groups all of it anew, which for hundreds of changes would stop the page. */
const STEP_MS = 250

/** Removes entries from a list: at once, or a few times a second while many are being removed. */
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
    /** For work that removes many. */
    async during<Answer>(work: () => Promise<Answer>): Promise<Answer> {
      crowds += 1
      try {
        return await work()
      } finally {
        crowds -= 1
        takeOff()
      }
    },
    /** An answer may still have what was removed since it was asked for. */
    without: (listed: readonly Item[], askedAt: number) =>
      listed.filter(({ id }) => (removedAt.get(id) ?? -Infinity) < askedAt),
  }
}
