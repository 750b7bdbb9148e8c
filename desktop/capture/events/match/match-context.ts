/*
 * Keeps for each game the latest values told about its match, sorted by role, and uses the
 * catalogue's rules to notice where a match or round ends. An info is first checked as a boundary
 * and stored only afterwards, so a value that ends one match is kept for the next. Events only
 * move boundaries. Snapshots and the current match are computed from the stored values on demand,
 * so callers who want the state before a boundary must ask before they pass the event on.
 */
import { catalogueTitle } from '../../../../shared/game-events/catalogue.ts'
import { normaliseKey, normalisePath } from '../../../../shared/game-events/keys.ts'
import type { BoundaryRule, CatalogueTitle, Role } from '../../../../shared/game-events/title-records.ts'
import { defined } from '../../../../shared/defined.ts'
import type { MomentContext } from '../../../../shared/moments.ts'
import { listOf, objectOf } from '../payload.ts'
import { jsonText } from '../redaction.ts'
import { isMatchPoint, rosterStanding } from '../roster.ts'

const ENDED_MATCH_STAYS_MS = 120_000
/**
 * Only these roles set a match's start time. A map or mode alone doesn't, since it may be told
 * while the game is still in its menus or lobby.
 */
const STARTS_MATCH: ReadonlySet<Role> = new Set(['match_id', 'score', 'round', 'streak'])
const NOT_IN_SNAPSHOT: ReadonlySet<Role> = new Set(['self', 'match_id'])
/** Many games tell these of a match before its id. */
const TOLD_EARLY: ReadonlySet<Role> = new Set(['mode', 'map'])

export interface CurrentMatch {
  /** Epoch milliseconds. */
  startedAt: number
  id?: string
}

/** What each game reports about the match: map, mode, scores, who is alive. Also counts its rounds. */
export interface MatchContexts {
  info(owGameId: string, category: string, key: string, value: unknown): void
  event(owGameId: string, feature: string, key: string): void
  /** Goes up at every match and round boundary. */
  round(owGameId: string): number
  currentMatch(owGameId: string): CurrentMatch | undefined
  /** All values that the game gave for a role. */
  valuesOf(owGameId: string, role: Role): readonly unknown[]
  snapshot(owGameId: string): MomentContext
  forget(owGameId: string): void
}

interface GameContext {
  round: number
  /**
   * The last plain value for each role, whichever key it came under. This is what a snapshot
   * copies.
   */
  values: Map<Role, string | number | boolean>
  /**
   * For each role, the last value under each normalised key, so two keys with the same role, such
   * as the scores of two teams, don't overwrite each other.
   */
  raw: Map<Role, Map<string, unknown>>
  /** The last value of each info whose change begins a new match or round. */
  watched: Map<string, string>
  startedAt?: number | undefined
  ended?: { at: number; match: CurrentMatch } | undefined
  /** The match is over. What comes from now on belongs to the next one, even before its id is known. */
  isBetweenMatches: boolean
}

/**
 * Returns a test to run over a title's rules. The kind is compared too, so an info never matches
 * an event rule of the same path.
 */
export const ruleMatches = (kind: BoundaryRule['kind'], scope: string, key: string) => {
  const path = normalisePath(`${scope}/${key}`)
  return (rule: BoundaryRule) =>
    rule.kind === kind && normalisePath(`${rule.kind === 'event' ? rule.feature : rule.category}/${rule.key}`) === path
}

const rolesOf = (title: CatalogueTitle, category: string, key: string) => {
  const path = normalisePath(`${category}/${key}`)
  return (Object.entries(title.roles) as [Role, readonly string[]][])
    .filter(([, paths]) => paths.some((each) => normalisePath(each) === path))
    .map(([role]) => role)
}

/** Only plain values go into a moment's context. Records and lists, also as JSON text, would make it far too large. */
const isScalar = (value: unknown): value is string | number | boolean =>
  typeof value === 'number' ||
  typeof value === 'boolean' ||
  (typeof value === 'string' && !objectOf(value) && !listOf(value))

const newContext = (round: number): GameContext => ({
  round,
  values: new Map(),
  raw: new Map(),
  watched: new Map(),
  isBetweenMatches: false,
})

export function createMatchContexts(now: () => number): MatchContexts {
  const games = new Map<string, GameContext>()

  function contextOf(owGameId: string): GameContext {
    const known = games.get(owGameId)
    if (known) return known
    const fresh = newContext(0)
    games.set(owGameId, fresh)
    return fresh
  }

  const rawValues = (game: GameContext | undefined, role: Role) => [...(game?.raw.get(role)?.values() ?? [])]

  // The first id that isn't blank. Records and lists count as blank here.
  function matchId(game: GameContext) {
    const texts = rawValues(game, 'match_id').map((value) => (isScalar(value) ? String(value).trim() : ''))
    return texts.find(Boolean)
  }

  // Ends the match and clears what belonged to it. With an end event, only the player's own names
  // stay, and the game is between matches. If map and mode are told next and then a new id
  // arrives, this runs a second time and keeps them, because they already belong to the new match.
  // The watched values stay in both cases, or the change of id would go unnoticed.
  function endMatch(game: GameContext, isNextKnown: boolean) {
    const stays = (role: Role) => role === 'self' || (game.isBetweenMatches && TOLD_EARLY.has(role))
    // The id has to be read before the loops below delete it. On a second call without a start
    // time, the match that ended earlier is left as it was.
    if (game.startedAt !== undefined)
      game.ended = { at: now(), match: defined({ startedAt: game.startedAt, id: matchId(game) }) }
    game.startedAt = undefined
    game.round += 1
    for (const role of game.raw.keys()) if (!stays(role)) game.raw.delete(role)
    for (const role of game.values.keys()) if (!stays(role)) game.values.delete(role)
    // Set last, because the stays test above needs the old state.
    game.isBetweenMatches = !isNextKnown
  }

  /** What a game told since the last match belongs to the one that begins: many tell map and mode first. */
  function startMatch(game: GameContext) {
    game.round += 1
    // Moves a start time that an early score or id has set. Without one it stays undefined until
    // an info with a starting role comes.
    if (game.startedAt !== undefined) game.startedAt = now()
  }

  function endRound(game: GameContext) {
    game.round += 1
    game.raw.delete('streak')
    game.values.delete('streak')
  }

  function crossBoundary(
    title: CatalogueTitle,
    game: GameContext,
    matches: (rule: BoundaryRule) => boolean,
    isNextKnown = false,
  ) {
    // A match boundary wins over a round boundary, so an info or event that is both raises the
    // round number once.
    if (title.resetOn.match.some(matches)) endMatch(game, isNextKnown)
    else if (title.resetOn.round.some(matches)) endRound(game)
  }

  function hasChanged(game: GameContext, category: string, key: string, value: unknown) {
    const path = normalisePath(`${category}/${key}`)
    const text = typeof value === 'string' ? value : jsonText(value)
    const before = game.watched.get(path)
    game.watched.set(path, text)
    // The first value seen is no change. Otherwise the first id after the game's launch would end
    // a match that had just begun.
    return before !== undefined && before !== text
  }

  return {
    info(owGameId, category, key, value) {
      const title = catalogueTitle(owGameId)
      if (!title) return
      const game = contextOf(owGameId)
      const isBoundary = ruleMatches('info', category, key)
      // The value is remembered only for infos named in a rule. A new value that isn't empty, such
      // as the next id, means the next match is known already.
      if ([...title.resetOn.match, ...title.resetOn.round].some(isBoundary) && hasChanged(game, category, key, value))
        crossBoundary(title, game, isBoundary, Boolean(value))

      for (const role of rolesOf(title, category, key)) {
        if (game.startedAt === undefined && STARTS_MATCH.has(role)) {
          game.startedAt = now()
          game.ended = undefined
        }
        const raw = game.raw.get(role) ?? new Map<string, unknown>()
        game.raw.set(role, raw.set(normaliseKey(key), value))
        // A record leaves the role's earlier plain value in place. It can still be read through
        // valuesOf.
        if (isScalar(value)) game.values.set(role, value)
      }
    },
    event(owGameId, feature, key) {
      const title = catalogueTitle(owGameId)
      const isBoundary = ruleMatches('event', feature, key)
      if (!title) return
      const game = contextOf(owGameId)
      // A start must not clear what was told before it, so it doesn't go through endMatch.
      if (normaliseKey(key) === 'matchstart' && title.resetOn.match.some(isBoundary)) startMatch(game)
      else crossBoundary(title, game, isBoundary)
    },
    round: (owGameId) => games.get(owGameId)?.round ?? 0,
    currentMatch(owGameId) {
      const game = games.get(owGameId)
      if (game?.startedAt !== undefined) return defined({ startedAt: game.startedAt, id: matchId(game) })
      // A match that has ended can still be asked for during two minutes, unless the next one has
      // begun.
      return game?.ended && now() - game.ended.at <= ENDED_MATCH_STAYS_MS ? game.ended.match : undefined
    },
    valuesOf: (owGameId, role) => rawValues(games.get(owGameId), role),
    snapshot(owGameId) {
      const game = games.get(owGameId)
      const values = [...(game?.values ?? [])].filter(([role]) => !NOT_IN_SNAPSHOT.has(role))
      // Undefined when no score tells whether it is match point, and true when one of several says
      // so.
      const points = rawValues(game, 'score').flatMap((score) => isMatchPoint(score) ?? [])
      const standing = rawValues(game, 'roster').flatMap((roster) => rosterStanding(roster) ?? [])[0]
      // The player counts among the living allies, so one ally alive means that only the player is
      // left. Against a single enemy it is no clutch.
      const isAlone = standing?.localAlive && standing.alliesAlive === 1 && standing.enemiesAlive >= 2
      return defined({
        ...Object.fromEntries(values),
        matchPoint: points.length > 0 ? points.includes(true) : undefined,
        clutchSize: isAlone ? standing.enemiesAlive : undefined,
      })
    },
    forget(owGameId) {
      const game = games.get(owGameId)
      // Round numbers go on after a restart, so that no new round has the number of an old one.
      if (game) games.set(owGameId, newContext(game.round + 1))
    },
  }
}
