/*
 * Answers questions about a game's events by its id, from the tables of coverage, features and
 * outcomes. Most answers are plain lookups with a fallback for games without a row. Keys are
 * compared as scope/key paths, normalised on both sides. The keys worth logging are gathered from
 * a title's outcome rules on first request and then kept.
 */
import { coverageTitles, DEFAULT_HANDLES } from './coverage.ts'
import { featureTitles } from './features.ts'
import { normalisePath } from './keys.ts'
import { outcomeTitles } from './outcomes.ts'
import type { CatalogueTitle, ClipHandles, EventPath, OutcomeTitle } from './title-records.ts'

/** Games whose events are left alone, even where the tables have a row. */
const ignoredGames: ReadonlySet<string> = new Set([
  '5426',
  '10902',
  '22848',
  '21556',
  '215561',
  '21568',
  '13956',
  '21570',
  '28164',
  '215701',
  '28162',
  '21620',
  '26840',
])

/**
 * Checking for an own property keeps an id such as “constructor” from finding something that every
 * object inherits.
 */
const rowOf = <Row>(table: Readonly<Record<string, Row>>, owGameId: string): Row | undefined =>
  Object.hasOwn(table, owGameId) ? table[owGameId] : undefined

/**
 * The lookups below don't consult this set, so a caller that wants to leave such games alone has
 * to ask here.
 */
export const isIgnoredGame = (owGameId: string) => ignoredGames.has(owGameId)
export const catalogueTitle = (owGameId: string): CatalogueTitle | undefined => rowOf(coverageTitles, owGameId)
export const outcomeTitle = (owGameId: string): OutcomeTitle | undefined => rowOf(outcomeTitles, owGameId)
/** Undefined for a game of which nothing is known; empty where nothing needs to be asked for. */
export const featuresOf = (owGameId: string) => rowOf(featureTitles, owGameId)
/**
 * The defaults serve both games without a row and rows without handles of their own.
 */
export const clipHandlesFor = (owGameId: string): ClipHandles => catalogueTitle(owGameId)?.handles ?? DEFAULT_HANDLES

/** What the title's events say about a key: the moment that it stands for. */
export function eventRoleFor(owGameId: string, scope: string, key: string) {
  // The path is normalised once here and each table path during the search, so the two may differ
  // in any way that normalisePath evens out.
  const path = normalisePath(`${scope}/${key}`)
  const events = Object.entries(catalogueTitle(owGameId)?.events ?? {})
  // The first matching entry wins; a game without events, or a key that none of them names, gives
  // undefined.
  return events.find(([each]) => normalisePath(each) === path)?.[1]
}

/**
 * Compares like eventRoleFor, but against a bare list, and tells only whether the path is in it.
 */
export const isAmong = (paths: readonly EventPath[], scope: string, key: string) => {
  const path = normalisePath(`${scope}/${key}`)
  return paths.some((each) => normalisePath(each) === path)
}

/**
 * A title without outcome events counts as an empty list, so the answer is false.
 */
export const isOutcomeEvent = (owGameId: string, scope: string, key: string) =>
  isAmong(catalogueTitle(owGameId)?.outcomeEvents ?? [], scope, key)

/**
 * Turns a null in the table into undefined, so callers have one kind of nothing to check for.
 */
export const raidSurvivalFor = (owGameId: string) => catalogueTitle(owGameId)?.raidSurvival ?? undefined

export type LoggedKey = 'value' | 'occurrence'

/**
 * Lives as long as the module. Games without an outcome title are kept too, with an empty map.
 */
const loggedKeys = new Map<string, ReadonlyMap<string, LoggedKey>>()

/** The keys that decide a title's matches: their every arrival is worth a log line. */
export function loggedKeysOf(owGameId: string): ReadonlyMap<string, LoggedKey> {
  // Callers get the very same map each time, hence the read-only type.
  const known = loggedKeys.get(owGameId)
  if (known) return known
  const keys = new Map<string, LoggedKey>()
  const title = outcomeTitle(owGameId)
  // The default lets optional parts of a title be passed without a check.
  const note = (kind: LoggedKey, paths: readonly string[] = []) => {
    for (const path of paths) keys.set(normalisePath(path), kind)
  }
  if (title) {
    // A later note replaces an earlier one for the same path, so the order counts: a key that is
    // both a score key and one of the title's events ends up as “value”, not “occurrence”.
    const { events, requires, resetOn, scoreOutcome } = title
    note('occurrence', scoreOutcome?.self)
    note('occurrence', scoreOutcome?.opponent)
    note('value', requires)
    note(
      'value',
      events.map(({ feature, key }) => `${feature}/${key}`),
    )
    // Rules of the kind “event” name their scope as a feature, the others as a category.
    note(
      'value',
      resetOn.map((rule) => `${rule.kind === 'event' ? rule.feature : rule.category}/${rule.key}`),
    )
    note('value', scoreOutcome?.start)
    note('value', scoreOutcome?.scoreboard)
    note('value', scoreOutcome?.presence && [scoreOutcome.presence.key])
  }
  loggedKeys.set(owGameId, keys)
  return keys
}
