import { readNumber } from '../payload.ts'
import { sameName, victimOf, type ClassifiedEvent } from '../vocabulary.ts'

/** A kill's own event and its line in the kill feed come within this time, and so does an event that is sent twice. */
const SAME_KILL_MS = 1_500
/** Their kill events carry how many kills the player has in the match. */
const TELLS_TOTAL: ReadonlySet<string> = new Set(['22730'])
/**
 * Other games may number their kills, or always send the same number: so equal numbers mean the same kill only within
 * this time.
 */
const SAME_NUMBER_MS = 1_000
/** An enemy who is down is finished by then, or has got up again. */
const DOWN_MS = 90_000

interface ToldKill {
  at: number
  source: ClassifiedEvent['source']
  isKnockdown: boolean
  victim: string | undefined
  number: number | undefined
}

/** Games may report one kill in several ways. This finds out which report is the first, and which only repeat it. */
export function createKillCounter(owGameId: string, now: () => number) {
  let recent: readonly ToldKill[] = []
  /** Kills reported by one source only so far. A report of the other source pairs with one of them. */
  let unpaired: readonly ToldKill[] = []
  /** Enemies whom the player has brought down, and nobody finished yet. */
  let down: readonly ToldKill[] = []
  const totals = new Set<number>()
  const tellsTotal = TELLS_TOTAL.has(owGameId)

  const isRecent = ({ at }: ToldKill) => now() - at <= SAME_KILL_MS
  const isOfSameKind = (one: ToldKill) => (other: ToldKill) => one.isKnockdown === other.isKnockdown

  function isToldAgain(kill: ToldKill) {
    const { source, victim, number, at } = kill
    if (tellsTotal && source === 'direct' && number !== undefined) {
      const isKnown = totals.has(number)
      totals.add(number)
      return isKnown
    }
    return recent.filter(isOfSameKind(kill)).some((before) => {
      if (before.source !== source) return false
      if (victim !== undefined) return sameName(victim, before.victim)
      return number !== undefined && number === before.number && at - before.at <= SAME_NUMBER_MS
    })
  }

  function goesWithOther(kill: ToldKill) {
    const pair = unpaired.filter(isOfSameKind(kill)).find(({ source }) => source !== kill.source)
    unpaired = pair ? unpaired.filter((other) => other !== pair) : [...unpaired, kill]
    return pair !== undefined
  }

  function finishesDown({ victim }: ToldKill) {
    const finished =
      down.find((other) => sameName(victim, other.victim)) ?? down.find((other) => !victim || !other.victim)
    down = down.filter((other) => other !== finished)
    return finished !== undefined
  }

  return {
    isRepetition({ source, isKnockdown: isDown }: ClassifiedEvent, value: unknown): boolean {
      const isKnockdown = isDown === true
      const kill = { at: now(), source, isKnockdown, victim: victimOf(value), number: readNumber(value, 'count') }
      recent = recent.filter(isRecent)
      unpaired = unpaired.filter(isRecent)
      down = down.filter(({ at }) => now() - at <= DOWN_MS)
      if (isToldAgain(kill)) return true
      recent = [...recent, kill]
      if (goesWithOther(kill)) return true
      if (!isKnockdown) return finishesDown(kill)
      down = [...down, kill]
      return false
    },
    /** The game counts from the start again. */
    noteTotal(value: unknown) {
      const told = readNumber(value, 'count')
      const isLate = recent.some(isRecent) // it may be the number from before the last kill
      if (told !== undefined && !isLate && told < Math.max(...totals)) totals.clear()
    },
    matchChanged() {
      totals.clear()
      down = []
    },
  }
}
