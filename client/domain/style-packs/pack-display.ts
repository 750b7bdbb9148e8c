/*
 * Turns the raw values of templates into what pages show: short counts and times, aspect labels,
 * icons and links. The lookups accept any text and fall back to a usual answer for values they
 * don't know, so a template with an unknown format or element can still be listed.
 */
import { useMediaQuery } from '@vueuse/core'
import { computed } from 'vue'
import type { ElementType, PackFormat } from '../../../shared/style-packs/pack.ts'
import { isDesktop, isPhone } from '../../core/build.ts'
import { PHONE_LAYOUT_WIDTH, useIsMobile } from '../../core/screen/breakpoints.ts'
import { decimal } from '../../i18n/decimal.ts'
import { formatMinutesSeconds } from '../../widgets/player/format-clip-time.ts'

/** How templates are written about, to people who may not have the program. */

/** "999", "1.2k", "150k" */
export function compactCount(count: number): string {
  if (count < 1000) return String(count)
  // One decimal below 100,000 and none from there on. `Number` drops a trailing zero: 1240 gives
  // 1.2, while 99,999 gives "100.0" and so 100, which the next line writes without a decimal.
  const thousands = Number((count / 1000).toFixed(count < 100_000 ? 1 : 0))
  return `${decimal(thousands, Number.isInteger(thousands) ? 0 : 1)}k`
}

/** "0:07" */
export function formatMinSec(seconds: number | null | undefined): string | undefined {
  // `Number.isFinite` also turns away NaN and the infinities, for which no time can be written.
  if (typeof seconds !== 'number' || !Number.isFinite(seconds)) return undefined
  return formatMinutesSeconds(Math.round(seconds))
}

const NARROW_ASPECTS: Readonly<Record<string, string>> = {
  portrait: '9:16',
  'portrait-fit': '9:16',
  square: '1:1',
  tall: '4:5',
} satisfies Partial<Record<PackFormat, string>>

/**
 * A format that is not in the table counts as wide. `hasOwn` keeps inherited names such as
 * "constructor" from being found.
 */
export const isWideFormat = (format: string) => !Object.hasOwn(NARROW_ASPECTS, format)
export const aspectLabel = (format: string) => (isWideFormat(format) ? '16:9' : NARROW_ASPECTS[format])

export const ELEMENT_TYPE_ICONS = {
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
} as const satisfies Record<ElementType, string>

export const isElementType = (type: unknown): type is ElementType =>
  typeof type === 'string' && Object.hasOwn(ELEMENT_TYPE_ICONS, type)
export const elementTypeIcon = (type: string): string =>
  isElementType(type) ? ELEMENT_TYPE_ICONS[type] : 'tabler-shadow'

/** Without those that look like an earlier one. */
export function dedupeByJson<Item>(items: readonly Item[]): Item[] {
  const texts = items.map((item) => JSON.stringify(item))
  // Stays only if its text is first found at its own place: of a, b, a the third is found at 0 and
  // goes. Objects with the same fields in another order count as different.
  return items.filter((_, index) => texts.indexOf(texts[index]!) === index)
}

export const STYLES_DEEP_LINK = 'kestova-desktop://styles'
/**
 * Encoded, so that a slash in the id cannot add a further part to the path.
 */
export const packDeepLink = (packId: string) => `${STYLES_DEEP_LINK}/${encodeURIComponent(packId)}`
export const STYLES_WEB_PATH = '/content?tab=styles'

/** Where the player reads about templates, which only the desktop program can use. */
export function useViewerPlatform() {
  const isNarrow = useIsMobile(PHONE_LAYOUT_WIDTH)
  const isTouched = useMediaQuery('(pointer: coarse)')
  return computed(() => {
    // Asked first, so a narrow window of the desktop program is still in-app.
    if (isDesktop()) return 'in-app'
    // Narrow alone is not enough: a small browser window used with a mouse stays "web".
    return isPhone() || (isNarrow.value && isTouched.value) ? 'mobile' : 'web'
  })
}
