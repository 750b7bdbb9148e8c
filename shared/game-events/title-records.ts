import type { MomentCategory } from '../moments.ts'

/** A key with its feature (events) or category (infos) in front: "match_info/match_end". */
export type EventPath = `${string}/${string}`

/** What an info or event tells about. */
export type Role =
  | 'self'
  | 'match_id'
  | 'phase'
  | 'mode'
  | 'streak'
  | 'roster'
  | 'weapon'
  | 'map'
  | 'score'
  | 'outcome'
  | 'round'
  | 'health'

/** Where one match or round ends and the next begins. The first value of an info is not a change. */
export type BoundaryRule =
  | { kind: 'event'; feature: string; key: string; on: 'fire' }
  | { kind: 'info'; category: string; key: string; on: 'change' }

/** How much play belongs to a moment, in seconds. */
export interface ClipHandles {
  preSec: number
  /** Waited after the last moment before a clip is decided. */
  postSec: number
  /** Quiet that ends a row of moments. */
  clusterGapSec: number
  /** False: set by hand, not measured in the game. */
  measured: boolean
}

/** A raid that ends with neither a death nor an extraction was survived, which counts as an extraction. */
interface RaidSurvival {
  start: readonly EventPath[]
  end: readonly EventPath[]
  death: readonly EventPath[]
}

/** What automatic clips can do with a game's events. */
export interface CatalogueTitle {
  name: string
  triggers: readonly MomentCategory[]
  /** Events that stand for a moment by themselves. */
  events: Readonly<Record<EventPath, MomentCategory>>
  /** Events that are a moment only when their value says that the player won. */
  outcomeEvents: readonly EventPath[]
  raidSurvival: RaidSurvival | null
  handles: ClipHandles
  roles: Readonly<Partial<Record<Role, readonly EventPath[]>>>
  resetOn: { match: readonly BoundaryRule[]; round: readonly BoundaryRule[] }
  /** Offered only once the platform says that it knows the game on this machine. */
  runtimeGated?: true
}

/** How a won match is recognised. */
export interface OutcomeTitle {
  name: string
  derivation: 'event' | 'event+context' | 'score'
  /** The events at which a match is decided. */
  events: readonly { feature: string; key: string }[]
  /** Infos whose value says how the match went. */
  requires: readonly EventPath[]
  resetOn: readonly BoundaryRule[]
  fields: readonly string[]
  runtimeGated?: true
  scoreOutcome?: ScoreOutcome
  rankProgress?: { self: EventPath; ranks: EventPath; ranked: EventPath }
}

export interface ScoreOutcome {
  start: readonly EventPath[]
  self: readonly EventPath[]
  opponent: readonly EventPath[]
  /** One info that holds both scores, or one info for each. */
  scoreboard: readonly [EventPath] | readonly [EventPath, EventPath]
  /** The values with which an info says that the player has left the match. */
  presence?: { key: EventPath; outOfMatch: readonly string[] }
}

const partsOf = (path: EventPath) => {
  const slash = path.indexOf('/')
  return [path.slice(0, slash), path.slice(slash + 1)] as const
}

export function fires(...paths: readonly EventPath[]): BoundaryRule[] {
  return paths.map((path) => {
    const [feature, key] = partsOf(path)
    return { kind: 'event', feature, key, on: 'fire' }
  })
}

export function changes(...paths: readonly EventPath[]): BoundaryRule[] {
  return paths.map((path) => {
    const [category, key] = partsOf(path)
    return { kind: 'info', category, key, on: 'change' }
  })
}

export const eventsAt = (...paths: readonly EventPath[]) =>
  paths.map((path) => {
    const [feature, key] = partsOf(path)
    return { feature, key }
  })
