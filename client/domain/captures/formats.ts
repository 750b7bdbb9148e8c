import { midnight } from '../../core/time/relative-time.ts'

const MEBIBYTE = 1_048_576
const MEGABYTE = 1e6
const GIGABYTE = 1e9
const DAY_MS = 86_400_000
const HOUR = 3600

/** Above this share of a limit, players are warned. */
export const NEARLY_FULL_PERCENT = 85

export const megabytes = (bytes: number) => `${Math.round(bytes / MEBIBYTE)} MB`
export const megabytesRoundedUp = (bytes: number) => `${Math.ceil(bytes / MEBIBYTE)} MB`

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

export function storageSize(bytes: number): string {
  if (bytes <= 0) return '0 MB'
  if (bytes >= GIGABYTE) {
    const gigabytes = bytes / GIGABYTE
    return `${gigabytes >= 10 ? Math.round(gigabytes) : Math.round(gigabytes * 10) / 10} GB`
  }
  const count = Math.max(1, Math.round(bytes / MEGABYTE))
  return count === 1000 ? '1 GB' : `${count} MB`
}

export interface StorageUse {
  usedBytes: number
  limitBytes: number
}

/** "3.2 of 10 GB" in two parts; the unit stands once when both share it. */
export function storagePair({ usedBytes, limitBytes }: StorageUse): { used: string; limit: string } {
  const [used, limit] = [storageSize(usedBytes), storageSize(limitBytes)]
  const unit = limit.slice(limit.lastIndexOf(' '))
  return { used: used.endsWith(unit) ? used.slice(0, -unit.length) : used, limit }
}

export const percentOf = (value: number, limit: number) =>
  limit > 0 ? Math.min(100, Math.round((value / limit) * 100)) : 0
