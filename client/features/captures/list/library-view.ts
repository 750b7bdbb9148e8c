/*
 * Turns library items into game groups, experience chips, and filtered or sorted lists. Grouping,
 * filtering and sorting by date share the facts that factsOf caches for each item object, so an
 * item must be replaced rather than changed in place. Filtering keeps the order of its input, so a
 * list can be sorted once and then filtered repeatedly. None of the functions changes the list it
 * is given.
 */
import { fileNameOf, isClip, itemDate, itemTitle, type LibraryItem } from '../../../domain/captures/items.ts'
import { ALL, type ExperienceChip, type GameGroup, type SortKey } from '../../../domain/library/list/filters.ts'
import { normalizeGameName } from '../../../domain/games/game-names.ts'

export interface LibraryFilters {
  /** A game's normalised name, or "all". */
  game: string
  /**
   * A key as experienceKey builds it, or "all".
   */
  experience: string
  search: string
}

/**
 * Compares by character codes, whatever the language. That puts dates written as year, month and
 * day in order of time.
 */
const byText = (a: string, b: string) => (a < b ? -1 : a > b ? 1 : 0)

/** What filtering and sorting need to know of each item. Computed once, as there may be ten thousand items. */
interface Facts {
  game: string
  date: string
  /**
   * The lower-case text that a search looks through.
   */
  words: string
}
/**
 * Keyed by the object itself: a replaced item gets new facts, and those of a dropped item can be
 * freed.
 */
const knownFacts = new WeakMap<LibraryItem, Facts>()
/**
 * Grows with the number of different spellings, not with the number of items.
 */
const knownKeys = new Map<string, string>()

function keyOfGame(name: string): string {
  const known = knownKeys.get(name)
  if (known !== undefined) return known
  const key = normalizeGameName(name)
  knownKeys.set(name, key)
  return key
}

function factsOf(item: LibraryItem): Facts {
  const known = knownFacts.get(item)
  if (known) return known
  // The line breaks keep the three texts apart: with a title ending in "ace" and a file name
  // starting with "of", a search for "aceof" finds nothing.
  const words = [itemTitle(item) ?? '', fileNameOf(item.filePath), item.game].join('\n').toLowerCase()
  const facts = { game: keyOfGame(item.game), date: itemDate(item), words }
  knownFacts.set(item, facts)
  return facts
}

/** The most frequent spelling of a name. If two are equally frequent, the one with spaces is better. */
const bestLabel = (names: ReadonlyMap<string, number>) =>
  [...names].toSorted(
    ([a, countA], [b, countB]) =>
      countB - countA || Number(b.trim().includes(' ')) - Number(a.trim().includes(' ')) || byText(a, b),
  )[0]?.[0] ?? ''

export function groupGames(items: readonly LibraryItem[]): GameGroup[] {
  // Maps each normalised name to its spellings, and each spelling to its number of clips.
  const groups = new Map<string, Map<string, number>>()
  for (const item of items) {
    const { game } = factsOf(item)
    const names = groups.get(game) ?? new Map<string, number>()
    // Map.set returns the map itself, so this raises the count and stores the inner map in one
    // step.
    groups.set(game, names.set(item.game, (names.get(item.game) ?? 0) + 1))
  }
  return [...groups]
    .map(([key, names]) => ({
      key,
      label: bestLabel(names).trim(),
      count: [...names.values()].reduce((sum, count) => sum + count, 0),
    }))
    .toSorted((a, b) => b.count - a.count || byText(a.label, b.label))
}

/**
 * Undefined for items that aren't clips and for experiences without a name, which therefore get no
 * chip. The platform is part of the key because two platforms may use the same id.
 */
const experienceKey = (item: LibraryItem) =>
  isClip(item) && item.ugc?.name ? `${item.ugc.platform}:${item.ugc.platformExperienceId}` : undefined

export function groupExperiences(items: readonly LibraryItem[]): ExperienceChip[] {
  const chips = new Map<string, ExperienceChip>()
  for (const item of items) {
    const key = experienceKey(item)
    if (!key || !isClip(item)) continue
    // The name comes from the first item with this key; later items only raise the count.
    const chip = chips.get(key) ?? { key, name: item.ugc?.name ?? '', count: 0 }
    chips.set(key, { ...chip, count: chip.count + 1 })
  }
  return [...chips.values()].toSorted((a, b) => b.count - a.count || byText(a.name, b.name))
}

/**
 * For "all" the same array is returned, not a copy.
 */
export const ofGame = (items: readonly LibraryItem[], game: string): readonly LibraryItem[] =>
  game === ALL ? items : items.filter((item) => factsOf(item).game === game)

export function filterLibrary(
  items: readonly LibraryItem[],
  { game, experience, search }: LibraryFilters,
): readonly LibraryItem[] {
  // A search of nothing but spaces becomes empty and filters nothing.
  const wanted = search.trim().toLowerCase()
  const ofExperience =
    experience === ALL ? ofGame(items, game) : ofGame(items, game).filter((item) => experienceKey(item) === experience)
  return wanted ? ofExperience.filter((item) => factsOf(item).words.includes(wanted)) : ofExperience
}

type Order = (a: LibraryItem, b: LibraryItem) => number
/**
 * Items with equal dates keep their order, as toSorted is stable.
 */
const newestFirst: Order = (a, b) => byText(factsOf(b).date, factsOf(a).date)

/**
 * The position of each name in alphabetical order. Ten thousand items then only need as many comparisons as there are
 * games.
 */
function alphabet(names: Iterable<string>): ReadonlyMap<string, number> {
  // With numeric order, "Game 2" comes before "Game 10". The names Zed, beta and Alpha get the
  // places 2, 1 and 0.
  const { compare } = new Intl.Collator(undefined, { sensitivity: 'base', numeric: true })
  return new Map([...new Set(names)].toSorted(compare).map((name, place) => [name, place]))
}

const experienceName = (item: LibraryItem) => (isClip(item) && item.ugc?.name) || ''

function byGame(items: readonly LibraryItem[]): Order {
  const games = alphabet(items.map(({ game }) => game.trim()))
  // Items without an experience add an empty name here, but its place isn't used. They get
  // items.length instead, which is beyond the last place, as there can't be more names than items.
  const experiences = alphabet(items.map(experienceName))
  const placeOfGame = ({ game }: LibraryItem) => games.get(game.trim()) ?? 0
  // Clips without an experience come last.
  const placeOfExperience = (item: LibraryItem) =>
    experienceName(item) ? (experiences.get(experienceName(item)) ?? 0) : items.length
  return (a, b) => placeOfGame(a) - placeOfGame(b) || placeOfExperience(a) - placeOfExperience(b) || newestFirst(a, b)
}

/**
 * Screenshots and clips of unknown length count as 0, so they come last when the longest are
 * first.
 */
const lengthOf = (item: LibraryItem) => (isClip(item) ? (item.durationSec ?? 0) : 0)

/**
 * Each entry is given the whole list, so that byGame can work out its alphabets once per sort
 * instead of once per comparison.
 */
const orders: Readonly<Record<SortKey, (items: readonly LibraryItem[]) => Order>> = {
  newest: () => newestFirst,
  date: () => newestFirst,
  oldest: () => (a, b) => newestFirst(b, a),
  game: byGame,
  size: () => (a, b) => b.fileSize - a.fileSize,
  duration: () => (a, b) => lengthOf(b) - lengthOf(a),
}

/** Pinned items come first, whatever the order. */
export function sortLibrary(
  items: readonly LibraryItem[],
  sort: SortKey,
  isPinned: (item: LibraryItem) => boolean,
): readonly LibraryItem[] {
  const order = orders[sort](items)
  // Asks isPinned once per item, and both parts are then sorted by the same order.
  const pinned = new Set(items.filter(isPinned))
  const rest = pinned.size > 0 ? items.filter((item) => !pinned.has(item)) : items
  return [...[...pinned].toSorted(order), ...rest.toSorted(order)]
}
