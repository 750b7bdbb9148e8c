import type { Store } from '../data/store.ts'

const DAY_MS = 86_400_000
/** Of each kind, within a day. */
const MOST_FROM_ONE = 20

/** Something that was told, as one text, and when. */
interface Told {
  what: string
  at: number
}

/** However often one player likes, follows or names another: each thing is told once a day, and only so many of them. */
export function createToldToday({ store, now }: { store: Store; now: () => number }) {
  const told = store.table<Told>('told-today', ({ what }) => what)

  const hasHeardEnough = (act: string) => told.filter(({ what }) => what.startsWith(act)).length >= MOST_FROM_ONE

  /** False for what was told within the last day; what is new counts as told from now on. */
  return function isNews(userId: string, type: string, actorId: string, thing: string): boolean {
    told.remove(({ at }) => at <= now() - DAY_MS)
    const act = `${userId} ${type} ${actorId} `
    const what = act + thing
    if (told.get(what) || (actorId && hasHeardEnough(act))) return false
    told.put({ what, at: now() })
    return true
  }
}
