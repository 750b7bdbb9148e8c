import type { StorageUse } from '../../../shared/service/clips.ts'
import { midnight } from '../../core/time/relative-time.ts'

export type { StorageUse } from '../../../shared/service/clips.ts'

const MEBIBYTE = 1_048_576
const MEGABYTE = 1e6
const GIGABYTE = 1e9
const DAY_MS = 86_400_000
const HOUR = 3600

/** Above this share of a limit, players are warned. */
export const NEARLY_FULL_PERCENT = 85

type SizeUnit = 'megabyte' | 'gigabyte'

/** "3.2 GB", "3,2 Go": as the language writes it. Below 10, one decimal tells more than none. */
const sizeFormat = (unit: SizeUnit, locale: string, size: number) =>
  new Intl.NumberFormat(locale, { style: 'unit', unit, maximumFractionDigits: size < 10 ? 1 : 0 })

const wholeMegabytes = (count: number, locale: string) => sizeFormat('megabyte', locale, count).format(count)
export const megabytes = (bytes: number, locale: string) => wholeMegabytes(Math.round(bytes / MEBIBYTE), locale)
export const megabytesRoundedUp = (bytes: number, locale: string) => wholeMegabytes(Math.ceil(bytes / MEBIBYTE), locale)

const twoDigits = (value: number) => String(value).padStart(2, '0')

/** "1:02:03", "0:59"; empty without a length. */
export function formatClipDuration(seconds: number | null | undefined): string {
  if (!seconds || seconds <= 0) return ''
  const whole = Math.round(seconds)
  const [hours, minutes] = [Math.floor(whole / HOUR), Math.floor((whole % HOUR) / 60)]
  const rest = twoDigits(whole % 60)
  return hours > 0 ? `${hours}:${twoDigits(minutes)}:${rest}` : `${minutes}:${rest}`
}
export const formatClock = (seconds: number | null | undefined) => formatClipDuration(seconds) || '0:00'

/** How long ago a day was: "Today", "3 days ago". */
export function relativeDayLabel(time: string | number | Date, locale: string, now = new Date()): string {
  const date = new Date(time)
  if (Number.isNaN(date.getTime())) return ''
  // Rounded: a day on which the clocks change is not 24 hours long.
  const days = Math.round((midnight(now).getTime() - midnight(date).getTime()) / DAY_MS)
  const say = (count: number, unit: 'day' | 'week' | 'month' | 'year') => {
    const words = new Intl.RelativeTimeFormat(locale, { numeric: count < 2 ? 'auto' : 'always' })
    const text = words.format(-count, unit)
    return text.charAt(0).toLocaleUpperCase(locale) + text.slice(1)
  }
  if (days < 7) return say(Math.max(0, days), 'day')
  if (days < 14) return say(1, 'week')
  if (days < 30) return say(Math.round(days / 7), 'week')
  if (days < 365) return say(Math.round(days / 30), 'month')
  return say(Math.round(days / 365), 'year')
}

const whenValid = (write: (date: Date) => string) => (time: string | number | Date) => {
  const date = new Date(time)
  return Number.isNaN(date.getTime()) ? '' : write(date)
}

export const monthAndDay = whenValid((date) => `${twoDigits(date.getMonth() + 1)}-${twoDigits(date.getDate())}`)

/** "8:05 PM", or as the language writes it. */
export const clockTime = (time: string | number | Date, locale: string) =>
  whenValid((date) => date.toLocaleTimeString(locale, { hour: 'numeric', minute: '2-digit' }))(time)

const isNumber = ({ type }: Intl.NumberFormatPart) => type !== 'unit' && type !== 'literal'

/** A size in its two parts, such as "3.2" and "GB". */
function storageParts(bytes: number, locale: string): { number: string; unit: string } {
  const inMegabytes = bytes > 0 ? Math.max(1, Math.round(bytes / MEGABYTE)) : 0
  const [size, unit] = inMegabytes < 1000 ? [inMegabytes, 'megabyte' as const] : [bytes / GIGABYTE, 'gigabyte' as const]
  const parts = sizeFormat(unit, locale, size).formatToParts(size)
  return {
    number: parts
      .filter(isNumber)
      .map(({ value }) => value)
      .join(''),
    unit: parts.find(({ type }) => type === 'unit')?.value ?? '',
  }
}

export function storageSize(bytes: number, locale: string): string {
  const { number, unit } = storageParts(bytes, locale)
  return `${number} ${unit}`
}

/** For texts that name both sizes. */
export const storageTexts = ({ usedBytes, limitBytes }: StorageUse, locale: string) => ({
  used: storageSize(usedBytes, locale),
  limit: storageSize(limitBytes, locale),
})

/** Here a number without its unit reads as a count of something else. */
const NEEDS_EACH_UNIT = /^(?:ja|zh)/

/** "3.2 of 10 GB" in its parts; the unit stands once when both share it. */
export function storagePair({ usedBytes, limitBytes }: StorageUse, locale: string) {
  const [used, limit] = [storageParts(usedBytes, locale), storageParts(limitBytes, locale)]
  const isShared = used.unit === limit.unit && !NEEDS_EACH_UNIT.test(locale)
  return { used: isShared ? { ...used, unit: '' } : used, limit }
}

export const percentOf = (value: number, limit: number) =>
  limit > 0 ? Math.min(100, Math.round((value / limit) * 100)) : 0
