/*
 * Turns moments into the words and colors that editors show on markers. Moments of a finished clip
 * go through `momentMarkerName`, while those of a whole recording go through `handoffMarkerName`
 * and `handoffMarkerCategory`, which decide by the source first. The category chosen there leads
 * to a color in `markerColorOf`.
 */
import type { ExportSourceMoment } from '../../../shared/bridge/exports.ts'
import { clutchSizeOf, isMomentCategory, type MomentCategory, type MomentContext } from '../../../shared/moments.ts'
import type { ExportMarker, ExportMoment } from './export-timeline.ts'

const categoryNames: Readonly<Record<MomentCategory, string>> = {
  kill: 'Kill',
  multikill: 'Multikill',
  ace: 'Ace',
  clutch: 'Clutch',
  goal: 'Goal',
  save: 'Save',
  boss: 'Boss',
  extraction: 'Extraction',
  revive: 'Revive',
  round_win: 'Round win',
  match_win: 'Match win',
  match_point: 'Match point',
  audio_peak: 'Audio peak',
  custom: 'Pinned',
}

/** Also for categories that only another program knows, such as "first_blood". */
export const nameOfCategory = (category: string) =>
  isMomentCategory(category) ? categoryNames[category] : category.replaceAll('_', ' ')

/** Without accents: "Größe" becomes "Grosse". */
export const plainLetters = (text: string) =>
  text
    .replaceAll('ß', 'ss')
    .normalize('NFKD')
    .replace(/[\u0300-\u036F]/g, '')

export const capitalized = (text: string) => text.charAt(0).toUpperCase() + text.slice(1)

/** What the player wrote, else what the game told. */
export function exportMomentLabel({ label, context }: { label?: string; context?: MomentContext }): string | undefined {
  const clutchSize = clutchSizeOf(context)
  // What does not apply leaves a falsy entry, which the filter below drops. A clutch size of 3 at
  // match point gives "1v3 clutch, match point".
  const told = [clutchSize && `1v${clutchSize} clutch`, context?.['matchPoint'] === true && 'match point']
  // `||` rather than `??`, so that a label of mere spaces gives way to what the game told, and an
  // empty list ends as undefined instead of an empty text.
  return label?.trim() || told.filter(Boolean).join(', ') || undefined
}

export function momentMarkerName({ name, category, label, headline }: ExportMoment, rank: number): string {
  // A ready name wins over category and label. Without one, a kill labelled "Nice" gives "Kill -
  // Nice", and "#2 Kill - Nice" when it is a headline of rank 2.
  const text = name ?? [categoryNames[category], label].filter(Boolean).join(' - ')
  return headline ? `#${rank} ${text}` : text
}

type SourceMoment = Pick<ExportSourceMoment, 'category' | 'label' | 'source'>

export function handoffMarkerName({ category, label, source }: SourceMoment, game: string): string {
  const text = label?.trim()
  const inBrackets = text ? ` (${text})` : ''
  switch (source) {
    case 'twitch-marker':
      return text ? `Twitch: ${text}` : 'Twitch marker'
    case 'hotkey':
    case 'pin':
      return text ? `Pinned — ${text}` : 'Pinned'
    case 'social':
      return capitalized(category) + inBrackets
    default:
      // A blank game adds nothing, since `&&` then yields the empty text. Category "first_blood",
      // game "Foo" and label "x" give "first blood — Foo (x)".
      return nameOfCategory(category) + (game.trim() && ` — ${game.trim()}`) + inBrackets
  }
}

/**
 * Typed as plain strings so that `includes` accepts each source, while `satisfies` still checks
 * the spelling of these three.
 */
const OWN_SOURCES: readonly string[] = ['twitch-marker', 'hotkey', 'social'] satisfies SourceMoment['source'][]

export function handoffMarkerCategory({ category, source }: SourceMoment): ExportMarker['category'] {
  // The source outranks the category here: a hotkey moment counts as custom even if its category
  // is a known one.
  if (OWN_SOURCES.includes(source)) return 'custom'
  return isMomentCategory(category) ? category : 'clip'
}

export type MarkerColor = 'red' | 'yellow' | 'green' | 'purple' | 'blue'

const colors: Partial<Record<ExportMarker['category'], MarkerColor>> = {
  match_win: 'green',
  round_win: 'green',
  ace: 'red',
  clutch: 'red',
  multikill: 'red',
  kill: 'yellow',
  goal: 'yellow',
  custom: 'purple',
}
/**
 * Categories without an entry above turn blue, among them "save", "boss" and the fallback "clip".
 */
export const markerColorOf = ({ category }: ExportMarker): MarkerColor => colors[category] ?? 'blue'
