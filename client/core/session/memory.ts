import { effectScope, reactive, watch } from 'vue'
import { currentPlayer, readBegun, writeBegun } from './begun.ts'
import { onSessionEnd } from './teardown.ts'

const MOST_KEPT = 1000

interface MemoryOptions<Known> {
  /** What is known of something new. */
  start(): Known
  /** It holds what the player would miss, such as a draft. */
  mustStay?(known: Known): boolean
  /**
   * The part that is stored for a day, also when the session or the program ends. Undefined when there is nothing to
   * store.
   */
  keeps?(known: Known): Partial<Known> | undefined
}

interface Place {
  readonly name: string
  readonly id: string
  readonly userId: string
}

/** Restores what was stored, and stores each change from now on. */
function keepOne<Known extends object>(
  { name, id, userId }: Place,
  known: Known,
  keeps: (known: Known) => Partial<Known> | undefined,
) {
  const readAll = () => readBegun<Record<string, Partial<Known>>>(name, userId) ?? {}
  Object.assign(known, readAll()[id])

  function keep(kept?: Partial<Known>) {
    if (currentPlayer() !== userId) return // the session has ended, and with it what the page knows
    const { [id]: _, ...others } = readAll()
    writeBegun(name, userId, kept ? { ...others, [id]: kept } : others)
  }
  // It outlives the component that asks for it first.
  effectScope(true).run(() => watch(() => keeps(known), keep, { flush: 'sync' }))
}

/**
 * Remembers what the player has begun, chosen or seen, by an id. It outlives the component that shows the thing. A
 * sign-out clears it, except for what `keeps` returns. Only the latest entries are kept when there are very many.
 */
export function createMemory<Known extends object>(
  name: string,
  { start, mustStay = () => false, keeps }: MemoryOptions<Known>,
): (id: string) => Known {
  const memory = new Map<string, Known>()
  onSessionEnd(name, () => {
    for (const known of memory.values()) Object.assign(known, start()) // some may still be on the screen
    memory.clear()
  })

  function forgetOldest() {
    for (const [key, known] of memory) {
      if (memory.size <= MOST_KEPT) return
      if (!mustStay(known)) memory.delete(key)
    }
  }

  return (id) => {
    const userId = keeps ? currentPlayer() : ''
    const key = `${userId}/${id}` // each player has their own entries
    const remembered = memory.get(key)
    const known = remembered ?? (reactive(start()) as Known)
    if (!remembered && keeps && userId) keepOne({ name, id, userId }, known, keeps)
    memory.delete(key)
    memory.set(key, known)
    forgetOldest()
    return known
  }
}
