import type { Store } from './store.ts'

const DAY_MS = 86_400_000

/** When something has happened within the last day. */
interface Count {
  what: string
  times: readonly number[]
}

export type DailyCounts = ReturnType<typeof createDailyCounts>

/** Limits how often something may happen within a day, such as mails to one address. */
export function createDailyCounts({ store, now }: { store: Store; now: () => number }) {
  const counts = store.table<Count>('daily-counts', ({ what }) => what)
  const isRecent = (time: number) => time > now() - DAY_MS

  return {
    /** Counts an event under all these names. If one of them has reached its limit, it returns false and counts none. */
    allows(limits: Readonly<Record<string, number>>): boolean {
      counts.remove(({ times }) => !times.some(isRecent))
      const recent = Object.entries(limits).map(([what, most]) => {
        const times = (counts.get(what)?.times ?? []).filter(isRecent)
        return { what, times, isFull: times.length >= most }
      })
      if (recent.some(({ isFull }) => isFull)) return false
      for (const { what, times } of recent) counts.put({ what, times: [...times, now()] })
      return true
    },
    startAgain(what: string) {
      counts.remove((count) => count.what === what)
    },
  }
}
