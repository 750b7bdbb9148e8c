/** The moments of play that are worth a clip: their weight, their names, and the titles made from them. */

export type MarkerCategory = 'kill' | 'multikill' | 'goal' | 'boss' | 'extraction' | 'custom'

interface MomentKind {
  weight: number
  /** For titles. */
  label: string
  /** For the banner in the game. */
  banner: string
  /** The marker that a clip's timeline shows for it; kinds without one show none. */
  marker?: MarkerCategory
}

export const momentKinds = {
  kill: { weight: 20, label: 'Kill', banner: 'KILL', marker: 'kill' },
  multikill: { weight: 55, label: 'Multi-kill', banner: 'MULTI KILL', marker: 'multikill' },
  ace: { weight: 90, label: 'Ace', banner: 'ACE', marker: 'multikill' },
  clutch: { weight: 85, label: 'Clutch', banner: 'CLUTCH', marker: 'multikill' },
  goal: { weight: 50, label: 'Goal', banner: 'GOAL', marker: 'goal' },
  save: { weight: 45, label: 'Save', banner: 'SAVE' },
  boss: { weight: 80, label: 'Boss down', banner: 'BOSS DOWN', marker: 'boss' },
  extraction: { weight: 75, label: 'Extraction', banner: 'EXTRACTION', marker: 'extraction' },
  revive: { weight: 30, label: 'Revive', banner: 'REVIVE' },
  round_win: { weight: 60, label: 'Round win', banner: 'ROUND WIN' },
  match_win: { weight: 100, label: 'Match win', banner: 'MATCH WIN' },
  match_point: { weight: 40, label: 'Match point', banner: 'MATCH POINT' },
  audio_peak: { weight: 10, label: 'Big moment', banner: 'BIG MOMENT' },
  custom: { weight: 110, label: 'Clip', banner: 'CLIP', marker: 'custom' },
} as const satisfies Record<string, MomentKind>

export type MomentCategory = keyof typeof momentKinds

export const isMomentCategory = (value: unknown): value is MomentCategory =>
  typeof value === 'string' && Object.hasOwn(momentKinds, value)

export const markerCategoryOf = (category: MomentCategory): MarkerCategory | undefined => {
  const kind: MomentKind = momentKinds[category]
  return kind.marker
}

/** An ace shares its marker with other multi-kills, and is told apart by name. */
export const markerLabelOf = (category: MomentCategory): string | undefined =>
  category === 'ace' ? momentKinds.ace.label : undefined

/** What the game said around a moment: map, mode, scores. */
export type MomentContext = Readonly<Record<string, string | number | boolean>>

export interface ScoringMoment {
  category: MomentCategory
  atSec: number
  context?: MomentContext
}

/** "Multi-kill x3" */
export const countedLabel = (category: MomentCategory, count: number) =>
  momentKinds[category].label + (count > 1 ? ` x${count}` : '')

const COUNTED_KILLS = new RegExp(String.raw`^${momentKinds.multikill.label} x\d+`)

/** Corrects an automatic clip's headline: the game may report the last kill only after the clip was cut. */
export function wholeHeadline(headline: string, moments: readonly Omit<ScoringMoment, 'atSec'>[]): string {
  const counts = moments.flatMap(({ context }) => context?.['multikillCount'] ?? []).map(Number)
  if (counts.length === 0) return headline
  const isAce = moments.some(({ category }) => category === 'ace')
  return headline.replace(COUNTED_KILLS, isAce ? momentKinds.ace.label : countedLabel('multikill', Math.max(...counts)))
}

const MATCH_POINT_FACTOR = 1.3
const CLUTCH_FACTOR_PER_OPPONENT = 0.15
const VARIETY_BONUS = 4
const MAX_VARIETY_BONUS = 20
export const MAX_TITLE_UNITS = 200

/** How many opponents the player faced alone; undefined unless that makes a clutch. */
export function clutchSizeOf(context: MomentContext | undefined): number | undefined {
  const size = context?.['clutchSize']
  return typeof size === 'number' && size >= 2 ? size : undefined
}

export function momentScore({ category, context }: Pick<ScoringMoment, 'category' | 'context'>): number {
  const matchPoint = context?.['matchPoint'] === true ? MATCH_POINT_FACTOR : 1
  return momentKinds[category].weight * matchPoint * (1 + CLUTCH_FACTOR_PER_OPPONENT * (clutchSizeOf(context) ?? 0))
}

export function clipScore(moments: readonly ScoringMoment[]): number {
  if (moments.length === 0) return 0
  return Math.max(...moments.map(momentScore)) + Math.min(MAX_VARIETY_BONUS, (moments.length - 1) * VARIETY_BONUS)
}

/** Best first; rank 0 is the clip's headline. Of equal moments the later one leads. */
export function rankMoments<M extends ScoringMoment>(moments: readonly M[]): (M & { score: number; rank: number })[] {
  return moments
    .map((moment) => ({ ...moment, score: momentScore(moment) }))
    .toSorted((a, b) => b.score - a.score || b.atSec - a.atSec)
    .map((moment, rank) => ({ ...moment, rank }))
}

/** Cuts a text to a number of UTF-16 units without splitting a pair. */
export function clampText(text: string, units: number): string {
  if (text.length <= units) return text
  const last = text.charCodeAt(units - 1)
  return text.slice(0, last >= 0xd800 && last <= 0xdbff ? units - 1 : units)
}

export const clampTitle = (text: string) => clampText(text, MAX_TITLE_UNITS)

export function clipTitle(game?: string, event?: string): string | undefined {
  const parts = [game?.trim(), event?.trim()].filter(Boolean)
  return parts.length > 0 ? clampTitle(parts.join(' - ')) : undefined
}

interface CutMarker {
  category: MarkerCategory
  label?: string
}

const HEADLINE_MARKERS = ['multikill', 'boss', 'extraction', 'goal', 'kill'] as const

function markerTitle(markers: readonly CutMarker[]): string | undefined {
  const own = markers.find(({ category, label }) => category === 'custom' && label?.trim())?.label?.trim()
  if (own) return own
  const ace = markerLabelOf('ace')
  if (markers.some(({ category, label }) => category === 'multikill' && label === ace)) return ace
  for (const category of HEADLINE_MARKERS) {
    const count = markers.filter((marker) => marker.category === category).length
    if (count > 0) return countedLabel(category, count)
  }
  return undefined
}

const two = (value: number) => String(value).padStart(2, '0')

function clockTime(seconds: number): string {
  const whole = Math.max(0, Math.floor(seconds))
  const [hours, minutes, rest] = [Math.floor(whole / 3600), Math.floor(whole / 60) % 60, whole % 60]
  return hours > 0 ? `${hours}:${two(minutes)}:${two(rest)}` : `${minutes}:${two(rest)}`
}

/** The title of a clip cut from a stream recording. */
export function vodCutTitle(
  streamTitle: string,
  startSec: number,
  game: string | undefined,
  markers: readonly CutMarker[],
): string {
  const text = markerTitle(markers) ?? `${streamTitle} @ ${clockTime(startSec)}`
  return (game && clipTitle(game, text)) || text
}
