import { readNumber } from '../payload.ts'
import { sameName, victimOf, type ClassifiedEvent } from '../vocabulary.ts'

/** A kill's own event and its line in the kill feed come this close together. */
const SAME_KILL_MS = 1_500
/** Their kill events carry how many kills the player has in the match. */
const TELLS_TOTAL: ReadonlySet<string> = new Set(['22730'])

/** Games may report one kill in several ways; this tells the first report from its repetitions. */
export function createKillCounter(owGameId: string, now: () => number) {
  let unpaired: { at: number; source: ClassifiedEvent['source'] }[] = []
  let total: number | undefined
  let lastVictim: { at: number; name: string } | undefined
  const tellsTotal = TELLS_TOTAL.has(owGameId)

  function isRepeatedVictim(value: unknown) {
    const name = victimOf(value)
    const before = lastVictim
    if (name === undefined) return false
    lastVictim = { at: now(), name }
    return before !== undefined && now() - before.at <= SAME_KILL_MS && sameName(name, before.name)
  }

  function isRepeatedTotal(value: unknown) {
    const told = readNumber(value, 'count')
    if (!tellsTotal || told === undefined) return false
    if (told === total) return true
    total = told
    return false
  }

  return {
    isRepetition(source: ClassifiedEvent['source'], value: unknown): boolean {
      if (source === 'direct' ? isRepeatedTotal(value) : isRepeatedVictim(value)) return true
      unpaired = unpaired.filter(({ at }) => now() - at <= SAME_KILL_MS)
      const pair = unpaired.find((kill) => kill.source !== source)
      if (pair) unpaired = unpaired.filter((kill) => kill !== pair)
      else unpaired.push({ at: now(), source })
      return pair !== undefined
    },
    /** The game counts from the start again. */
    noteTotal(value: unknown) {
      const told = readNumber(value, 'count')
      if (told !== undefined && total !== undefined && told < total) total = undefined
    },
    matchChanged: () => void (total = undefined),
  }
}
