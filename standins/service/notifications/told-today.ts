import type { Store } from '../data/store.ts'

const DAY_MS = 86_400_000

/** Something that was told, as one text, and when. */
interface Told {
  what: string
  at: number
}

/** Whoever likes, follows or asks over and over is heard once a day. */
export function createToldToday({ store, now }: { store: Store; now: () => number }) {
  const told = store.table<Told>('told-today', ({ what }) => what)

  /** False for what was told within the last day; what is new counts as told from now on. */
  return function isNews(...parts: readonly string[]): boolean {
    told.remove(({ at }) => at <= now() - DAY_MS)
    const what = parts.join(' ')
    if (told.get(what)) return false
    told.put({ what, at: now() })
    return true
  }
}
