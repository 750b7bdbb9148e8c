import { catalogueTitle, isAmong, outcomeTitle, raidSurvivalFor } from '../../../shared/game-events/catalogue.ts'
import { normaliseKey } from '../../../shared/game-events/keys.ts'
import type { EventPath, Role } from '../../../shared/game-events/title-records.ts'
import { ruleMatches } from './match/match-context.ts'
import { type Arrival, readNumber } from './payload.ts'
import { isDeath, isKnockdown } from './vocabulary.ts'

/** Events of the same moment may come in any order within this time. */
const BURST_MS = 500
/** How long each event is held back; a little longer, because timers may fire early. */
export const HELD_MS = BURST_MS + 20

/** Something that a game has reported, with its time. */
export interface ToldArrival extends Arrival {
  owGameId: string
  isEvent: boolean
  atMs: number
}

/** The order in which events of the same moment must have happened. */
const ORDER = [
  'new match',
  'match start',
  'fact',
  'knockdown',
  'moment',
  'standing',
  'death',
  'round end',
  'round number',
  'round phase',
  'round start',
  'outcome',
  'match end',
  'left',
] as const
type Place = (typeof ORDER)[number]

/** These tell the state after an event, so they come after it. */
const STANDING_ROLES: readonly Role[] = ['roster', 'score', 'streak', 'health']
const COUNTS: ReadonlySet<string> = new Set(['kills', 'deaths', 'assists', 'score'])

function placeOfInfo(owGameId: string, { scope, key, value }: Arrival): Place {
  const title = catalogueTitle(owGameId)
  const outcome = outcomeTitle(owGameId)
  const name = normaliseKey(key)
  const isBoundary = ruleMatches('info', scope, key)
  if (title?.resetOn.match.some(isBoundary)) return value ? 'new match' : 'left'
  // At a match's start these are the ranks from before it, at its end those that it has brought.
  const { self, ranks } = outcome?.rankProgress ?? {}
  if (self && ranks && isAmong([self, ranks], scope, key)) return 'new match'
  if (name === 'roundphase') return 'round phase'
  if (name === 'roundnumber' || title?.resetOn.round.some(isBoundary)) return 'round number'
  const presence = outcome?.scoreOutcome?.presence
  if (presence && isAmong([presence.key as EventPath], scope, key))
    return presence.outOfMatch.includes(String(value).trim().toLowerCase()) ? 'left' : 'fact'
  if (isAmong(outcome?.requires ?? [], scope, key)) return 'outcome'
  const isStanding = STANDING_ROLES.some((role) => isAmong(title?.roles[role] ?? [], scope, key))
  return isStanding || COUNTS.has(name) ? 'standing' : 'fact'
}

function placeOfEvent(owGameId: string, { scope, key, value }: Arrival): Place {
  const name = normaliseKey(key)
  const starts = [...(outcomeTitle(owGameId)?.scoreOutcome?.start ?? []), ...(raidSurvivalFor(owGameId)?.start ?? [])]
  if (name === 'matchstart' || isAmong(starts, scope, key)) return 'match start'
  if (name === 'roundstart') return 'round start'
  if (name === 'roundend') return 'round end'
  if (name === 'matchend' || catalogueTitle(owGameId)?.resetOn.match.some(ruleMatches('event', scope, key)))
    return 'match end'
  if (isDeath(scope, key)) return 'death'
  return isKnockdown(scope, key, value) ? 'knockdown' : 'moment'
}

const placeOf = (told: ToldArrival) => ORDER.indexOf((told.isEvent ? placeOfEvent : placeOfInfo)(told.owGameId, told))

interface Held<Told> {
  told: Told
  place: number
}

/** Of the same count, the lower number was the earlier one. */
const isLowerCount = (one: Arrival, other: Arrival) =>
  one.scope === other.scope &&
  one.key === other.key &&
  (readNumber(one.value, 'count') ?? Infinity) < (readNumber(other.value, 'count') ?? -Infinity)

function belongsBefore(one: Held<ToldArrival>, other: Held<ToldArrival>): boolean {
  if (one.told.owGameId !== other.told.owGameId || one.told.atMs - other.told.atMs > BURST_MS) return false
  return one.place < other.place || (one.place === other.place && isLowerCount(one.told, other.told))
}

/**
 * Games report what happens at once in any order. This holds events back for half a second, and passes them on in the
 * order in which they must have happened.
 */
export interface BurstOrder<Told extends ToldArrival> {
  add(told: Told): void
  /** Passes on what is still held of a game. */
  flush(owGameId: string): void
  clear(): void
}

export function createBurstOrder<Told extends ToldArrival>(take: (told: Told) => void): BurstOrder<Told> {
  let held: readonly Held<Told>[] = []
  let timer: NodeJS.Timeout | undefined

  /** Passes on a game's oldest event, after those that belong before it. */
  function passOn(first: Held<Told>) {
    const earlier = held
      .filter((other) => belongsBefore(other, first))
      .toSorted((a, b) => a.place - b.place || Number(belongsBefore(b, a)) - Number(belongsBefore(a, b)))
    const passed = [...earlier, first]
    held = held.filter((each) => !passed.includes(each))
    for (const each of passed) take(each.told)
  }

  function wait() {
    clearTimeout(timer)
    const [oldest] = held
    if (oldest) timer = setTimeout(passOnDue, Math.max(0, oldest.told.atMs + HELD_MS - Date.now())).unref()
  }

  function passOnDue() {
    for (let [oldest] = held; oldest && Date.now() - oldest.told.atMs >= HELD_MS; [oldest] = held) passOn(oldest)
    wait()
  }

  return {
    add(told) {
      held = [...held, { told, place: placeOf(told) }]
      if (held.length === 1) wait()
    },
    flush(owGameId) {
      const isWanted = ({ told }: Held<Told>) => told.owGameId === owGameId
      for (let first = held.find(isWanted); first; first = held.find(isWanted)) passOn(first)
      wait()
    },
    clear() {
      clearTimeout(timer)
      held = []
    },
  }
}
