import { reactive } from 'vue'
import { onSessionEnd } from './teardown.ts'

const MOST_KEPT = 1000

interface MemoryOptions<Known> {
  /** What is known of something new. */
  start(): Known
  /** It holds what the player would miss, such as a draft. */
  mustStay?(known: Known): boolean
}

/**
 * What the player has begun, chosen or seen, by the id of the thing. It outlives the card or panel that shows the thing,
 * and ends when the player signs out. Of very many things only the latest are remembered.
 */
export function createMemory<Known extends object>(
  name: string,
  { start, mustStay = () => false }: MemoryOptions<Known>,
): (id: string) => Known {
  const memory = new Map<string, Known>()
  onSessionEnd(name, () => {
    for (const known of memory.values()) Object.assign(known, start()) // some may still be on the screen
    memory.clear()
  })

  function forgetOldest() {
    for (const [id, known] of memory) {
      if (memory.size <= MOST_KEPT) return
      if (!mustStay(known)) memory.delete(id)
    }
  }

  return (id) => {
    const known = memory.get(id) ?? (reactive(start()) as Known)
    memory.delete(id)
    memory.set(id, known)
    forgetOldest()
    return known
  }
}
