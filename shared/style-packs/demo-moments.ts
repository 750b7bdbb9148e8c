import type { MomentCategory, MomentContext } from '../moments.ts'
import type { PackMoment } from './moment-texts.ts'
import type { StylePack } from './pack.ts'
import { normalizeMomentLabel } from './timing.ts'

/** Invented moments for previews on clips that have none. */

/** One thing that a template waits for. */
export interface MomentKind {
  key: string
  category: MomentCategory
  /** The name of a marker that players set. */
  marker?: string
}

const DEMO_CONTEXTS: Readonly<Partial<Record<MomentCategory, MomentContext>>> = {
  multikill: { killCount: 3 },
  clutch: { clutchSize: 2 },
}
const DEMO_LABELS: Readonly<Partial<Record<MomentCategory, string>>> = { custom: 'HIGHLIGHT' }

/** What a template's rules wait for, each once. */
export function packMomentKinds({ triggers }: Pick<StylePack, 'triggers'>): MomentKind[] {
  const kinds = new Map<string, MomentKind>()
  for (const { on } of triggers) {
    if (!('moment' in on)) continue
    const { moment: category, marker } = on
    const key = marker === undefined ? category : `${category}:${normalizeMomentLabel(marker)}`
    if (!kinds.has(key)) kinds.set(key, { key, category, ...(marker !== undefined && { marker }) })
  }
  return [...kinds.values()]
}

export function demoMoment({ category, marker }: Omit<MomentKind, 'key'>, atSec: number): PackMoment {
  const context = DEMO_CONTEXTS[category]
  const label = marker ?? DEMO_LABELS[category]
  return { atSec, category, ...(context && { context }), ...(label !== undefined && { label }) }
}
