import type { Store } from '../data/store.ts'

const DAY_MS = 86_400_000
/** The largest number of notifications of one kind that a player can cause for another within a day. */
const MOST_FROM_ONE = 20

/** The time of a notification, and a text that identifies its cause. */
interface Told {
  what: string
  at: number
}

/**
 * Limits the notifications that one player can cause for another, for example by repeated likes: one a day for each
 * target, and `MOST_FROM_ONE` of each kind.
 */
export function createToldToday({ store, now }: { store: Store; now: () => number }) {
  const told = store.table<Told>('told-today', ({ what }) => what)

  const hasHeardEnough = (act: string) => told.filter(({ what }) => what.startsWith(act)).length >= MOST_FROM_ONE

  /** Whether the player should be notified. If so, this is remembered for a day. */
  return function isNews(userId: string, type: string, actorId: string, thing: string): boolean {
    told.remove(({ at }) => at <= now() - DAY_MS)
    const act = `${userId} ${type} ${actorId} `
    const what = act + thing
    if (told.get(what) || (actorId && hasHeardEnough(act))) return false
    told.put({ what, at: now() })
    return true
  }
}
