import { isRecord } from '../../../shared/is-record.ts'
import { isMomentCategory, type MomentCategory } from '../../../shared/moments.ts'
import type { TriggerCondition } from '../../../shared/style-packs/pack.ts'

/** When a template's rules take effect, for people to read. Whoever shows this needs the texts of the gallery. */

const MOMENT_ICONS: Readonly<Record<MomentCategory, string>> = {
  kill: 'tabler-crosshair',
  multikill: 'tabler-stack-2',
  ace: 'tabler-trophy',
  clutch: 'tabler-flame',
  goal: 'tabler-ball-football',
  save: 'tabler-shield',
  boss: 'tabler-skull',
  extraction: 'tabler-door-exit',
  revive: 'tabler-heart',
  round_win: 'tabler-flag',
  match_win: 'tabler-crown',
  match_point: 'tabler-target',
  audio_peak: 'tabler-volume',
  custom: 'tabler-pin',
}
export const triggerIcon = (on: TriggerCondition) => ('moment' in on ? MOMENT_ICONS[on.moment] : 'tabler-clock')
const twoDecimals = (value: number) => Math.round(value * 100) / 100

type Params = Record<string, string | number>
const label = (name: string, params: Params = {}) => ({
  key: `pages.community.stylePacks.triggers.${name}`,
  params,
})

/** A text of the catalogue, with its values. */
export function triggerLabel(on: TriggerCondition): { key: string; params: Params } {
  if ('moment' in on) return on.marker ? label('marker', { name: on.marker }) : label(`moment.${on.moment}`)
  if ('firstSec' in on) return label('firstSec', { seconds: twoDecimals(on.firstSec) })
  if ('lastSec' in on) return label('lastSec', { seconds: twoDecimals(on.lastSec) })
  if ('fromStartSec' in on) return label('fromStartSec', { seconds: twoDecimals(on.fromStartSec) })
  if ('lastPct' in on) return label('lastPct', { percent: twoDecimals(on.lastPct * 100) })
  if ('fromStartPct' in on) return label('fromStartPct', { percent: twoDecimals(on.fromStartPct * 100) })
  return label('wholeClip')
}

const CLOCKS = ['firstSec', 'lastSec', 'fromStartSec', 'lastPct', 'fromStartPct']

/** A rule's condition as the service sent it; an answer may hold some that this program doesn't know yet. */
export function isKnownCondition(on: unknown): on is TriggerCondition {
  if (!isRecord(on)) return false
  if ('moment' in on) return isMomentCategory(on['moment']) && ['string', 'undefined'].includes(typeof on['marker'])
  return on['wholeClip'] === true || CLOCKS.some((name) => Number.isFinite(on[name]))
}
