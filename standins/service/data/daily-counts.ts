import type { Store } from './store.ts'

const HOUR_MS = 3_600_000
const DAY_MS = 24 * HOUR_MS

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
  let tidiedAt = -Infinity

  /** Not at each event, because a popular clip causes thousands of counts. */
  function tidy() {
    if (tidiedAt > now() - HOUR_MS) return
    tidiedAt = now()
    counts.remove(({ times }) => !times.some(isRecent))
  }

  return {
    /** Counts an event under all these names. If one of them has reached its limit, it returns false and counts none. */
    allows(limits: Readonly<Record<string, number>>): boolean {
      tidy()
      const recent = Object.entries(limits).map(([what, most]) => {
        const times = (counts.get(what)?.times ?? []).filter(isRecent)
        return { what, times, isFull: times.length >= most }
      })
      if (recent.some(({ isFull }) => isFull)) return false
      for (const { what, times } of recent) counts.put({ what, times: [...times, now()] })
      return true
    },
    startAgain(what: string) {
      if (counts.get(what)) counts.remove((count) => count.what === what)
    },
  }
}
