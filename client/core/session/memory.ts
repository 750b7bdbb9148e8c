import { effectScope, reactive, watch } from 'vue'
import { currentPlayer } from './begun.ts'
import { draftChange, type DraftPlace, forgetDraft, readDraft, writeDraft } from './kept-drafts.ts'
import { onSessionEnd } from './teardown.ts'

const MOST_KEPT = 1000

interface MemoryOptions<Known> {
  /** What is known of something new. */
  start(): Known
  /** It holds what the player would miss, such as a draft. */
  mustStay?(known: Known): boolean
  /**
   * The part that is stored for a day, also when the session or the program ends, and that all tabs share. Undefined
   * when there is nothing to store.
   */
  keeps?(known: Known): Partial<Known> | undefined
}

const isRecord = (value: unknown): value is object => typeof value === 'object' && value !== null

/** Takes over what another tab has written, into the same objects, as an open editor may hold them. */
function takeOver(known: Record<string, unknown>, written: Readonly<Record<string, unknown>>) {
  for (const [name, value] of Object.entries(written)) {
    const own = known[name]
    if (isRecord(own) && isRecord(value)) Object.assign(own, value)
    else known[name] = value
  }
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

  /** Another tab has stored what is taken over now. */
  let isTakingOver = false
  function follow(event: StorageEvent) {
    const { place, content = {} } = draftChange(event) ?? {}
    const known = place?.thing === name && memory.get(`${place.userId}/${place.id}`)
    if (!known) return
    const fresh = start()
    const emptied = Object.keys(keeps?.(known) ?? {}).map((field) => [field, fresh[field as keyof Known]])
    isTakingOver = true
    takeOver(known as Record<string, unknown>, { ...Object.fromEntries(emptied), ...content })
    isTakingOver = false
  }
  if (keeps) window.addEventListener('storage', follow)

  /** Restores what was stored, and stores each change from now on. */
  function keep(place: DraftPlace, known: Known, kept: (known: Known) => Partial<Known> | undefined) {
    Object.assign(known, readDraft(place))
    const store = (content?: Partial<Known>) => {
      // When the session has ended, what the page knows ends with it, and what is stored stays.
      if (isTakingOver || currentPlayer() !== place.userId) return
      if (content) writeDraft(place, content)
      else forgetDraft(place)
    }
    // It outlives the component that asks for it first.
    effectScope(true).run(() => watch(() => kept(known), store, { flush: 'sync' }))
  }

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
    if (!remembered && keeps && userId) keep({ userId, thing: name, id }, known, keeps)
    memory.delete(key)
    memory.set(key, known)
    forgetOldest()
    return known
  }
}
