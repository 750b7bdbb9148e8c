import type { MomentCategory, MomentContext } from '../../../../shared/moments.ts'
import type { PackMoment } from '../../../../shared/style-packs/moment-texts.ts'
import type { StylePack } from '../../../../shared/style-packs/pack.ts'
import { normalizeMomentLabel, triggersForMoment, triggerSounds } from '../../../../shared/style-packs/timing.ts'

/** Moments made up for previews, on clips where nothing happened. */

/** One thing that a template waits for. */
export interface MomentKind {
  key: string
  category: MomentCategory
  /** The name of a marker that players set. */
  marker?: string
}

/** Left free at the clip's end, for what the moment brings. */
const DEMO_TAIL_SEC = 3
const DEMO_CONTEXTS: Readonly<Partial<Record<MomentCategory, MomentContext>>> = {
  multikill: { killCount: 3 },
  clutch: { clutchSize: 2 },
}
const DEMO_LABELS: Readonly<Partial<Record<MomentCategory, string>>> = { custom: 'HIGHLIGHT' }

/** What a template's rules wait for, each once. */
export function packMomentKinds({ triggers }: StylePack): MomentKind[] {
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

/** Places a moment soon after now, or has the preview begin anew where what it brings would not fit any more. */
export function placeDemoMoment(pack: StylePack, kind: Omit<MomentKind, 'key'>, nowSec: number, clipSec: number) {
  const offsets = triggersForMoment(pack, demoMoment(kind, 0)).flatMap((trigger) => [
    trigger.leadSec,
    ...triggerSounds(pack, trigger).map(({ offsetSec }) => offsetSec),
  ])
  const [first, last] = offsets.length > 0 ? [Math.min(...offsets), Math.max(...offsets)] : [0, 0]
  const fromSec = nowSec <= clipSec - DEMO_TAIL_SEC - (last - first) ? nowSec : 0
  return { fromSec, moment: demoMoment(kind, Math.max(0, fromSec - first)) }
}

/** True for what shows only while something happens. */
export function isMomentOnlyElement({ triggers }: StylePack, id: string): boolean {
  const holders = triggers.filter(({ elementIds }) => elementIds.includes(id))
  return holders.length > 0 && holders.every(({ on }) => 'moment' in on)
}
