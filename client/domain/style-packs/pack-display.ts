import { useMediaQuery } from '@vueuse/core'
import { computed } from 'vue'
import { isRecord } from '../../../shared/is-record.ts'
import { isMomentCategory, type MomentCategory } from '../../../shared/moments.ts'
import type { ElementType, PackFormat, TriggerCondition } from '../../../shared/style-packs/pack.ts'
import { isDesktop, isPhone } from '../../core/build.ts'
import { PHONE_LAYOUT_WIDTH, useIsMobile } from '../../core/screen/breakpoints.ts'

/** How templates are written about, to people who may not have the program. */

/** "999", "1.2k", "150k" */
export function compactCount(count: number): string {
  if (count < 1000) return String(count)
  const thousands = count / 1000
  return `${thousands >= 100 ? Math.round(thousands) : Number(thousands.toFixed(1))}k`
}

/** "0:07" */
export function formatMinSec(seconds: number | null | undefined): string | undefined {
  if (typeof seconds !== 'number' || !Number.isFinite(seconds)) return undefined
  const whole = Math.round(seconds)
  return `${Math.floor(whole / 60)}:${String(whole % 60).padStart(2, '0')}`
}

const NARROW_ASPECTS: Readonly<Record<string, string>> = {
  portrait: '9:16',
  'portrait-fit': '9:16',
  square: '1:1',
  tall: '4:5',
} satisfies Partial<Record<PackFormat, string>>

export const isWideFormat = (format: string) => !Object.hasOwn(NARROW_ASPECTS, format)
export const aspectLabel = (format: string) => (isWideFormat(format) ? '16:9' : NARROW_ASPECTS[format])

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
const ELEMENT_TYPE_ICONS: Readonly<Record<string, string>> = {
  circle: 'tabler-circle',
  square: 'tabler-square',
  pentagon: 'tabler-pentagon',
  star: 'tabler-star',
  'triangle-acute': 'tabler-triangle',
  'triangle-obtuse': 'tabler-triangle-inverted',
  'icon-badge': 'tabler-badge',
  'icon-badge-text': 'tabler-badge',
  'icon-text': 'tabler-tag',
  text: 'tabler-typography',
  image: 'tabler-photo',
} satisfies Record<ElementType, string>

export const triggerIcon = (on: TriggerCondition) => ('moment' in on ? MOMENT_ICONS[on.moment] : 'tabler-clock')
export const isElementType = (type: unknown): type is ElementType =>
  typeof type === 'string' && Object.hasOwn(ELEMENT_TYPE_ICONS, type)
export const elementTypeIcon = (type: string): string =>
  (isElementType(type) ? ELEMENT_TYPE_ICONS[type] : undefined) ?? 'tabler-shadow'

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

/** Without those that look like an earlier one. */
export function dedupeByJson<Item>(items: readonly Item[]): Item[] {
  const texts = items.map((item) => JSON.stringify(item))
  return items.filter((_, index) => texts.indexOf(texts[index]!) === index)
}

export const STYLES_DEEP_LINK = 'kestova-desktop://styles'
export const packDeepLink = (packId: string) => `${STYLES_DEEP_LINK}/${encodeURIComponent(packId)}`
export const STYLES_WEB_PATH = '/content?tab=styles'

/** Where the player reads about templates, which only the desktop program can use. */
export function useViewerPlatform() {
  const isNarrow = useIsMobile(PHONE_LAYOUT_WIDTH)
  const isTouched = useMediaQuery('(pointer: coarse)')
  return computed(() => {
    if (isDesktop()) return 'in-app'
    return isPhone() || (isNarrow.value && isTouched.value) ? 'mobile' : 'web'
  })
}
