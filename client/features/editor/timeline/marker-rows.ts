/*
 * Turns a clip's markers into rows that a timeline can draw, with position, colour and text key.
 * Markers without a finite time are left out, but the other rows keep their index in the full
 * list, so indices can have gaps.
 */
import type { ClipMarker } from '../../../../shared/records/library.ts'
import type { MarkerCategory } from '../../../../shared/moments.ts'
import { timeToPercent } from './span.ts'

export interface MarkerRow {
  key: string
  atSec: number
  leftPct: number
  color: string
  labelKey: string
  category: MarkerCategory
  label: string | undefined
  /** The marker's index in the clip's list. */
  index: number
}

/**
 * A category that isn't listed here gets the muted colour.
 */
const COLORS: Readonly<Record<MarkerCategory, string>> = {
  kill: 'var(--color-text)',
  multikill: 'var(--color-pink-400)',
  goal: 'var(--color-lime-400)',
  boss: 'var(--color-violet-400)',
  extraction: 'var(--color-blue-400)',
  custom: 'var(--color-accent)',
}

/**
 * Second 30 of 120 is at 25 %, and times beyond the end stay at 100 %. The index in the key
 * separates markers of the same category and time.
 */
export const markerRows = (markers: readonly ClipMarker[] | undefined, durationSec: number): MarkerRow[] =>
  durationSec > 0
    ? (markers ?? []).flatMap(({ atSec, category, label }, index) =>
        Number.isFinite(atSec)
          ? {
              key: `${index}-${category}-${atSec}`,
              atSec,
              leftPct: timeToPercent(atSec, durationSec),
              color: COLORS[category] ?? 'var(--color-muted)',
              labelKey: `pages.captures.markers.${category}`,
              category,
              label,
              index,
            }
          : [],
      )
    : []
