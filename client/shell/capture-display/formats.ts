/*
 * Turns sizes, lengths and times into the short texts that captures are shown with. The functions
 * are pure, and input without a usable value gives an empty text or a zero instead of an error.
 * Days and clock times follow the local time zone.
 */
import { midnight } from '../relative-time.ts'

/**
 * The plain megabyte functions count in these, storageSize in decimal units: 104,857,600 bytes are
 * "100 MB" for the former and "105 MB" for the latter.
 */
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
  // The first test also catches NaN, besides null, undefined and zero.
  if (!seconds || seconds <= 0) return ''
  // Rounded before it is split, so 59.6 seconds become "1:00" and never "0:60".
  const whole = Math.round(seconds)
  const [hours, minutes] = [Math.floor(whole / HOUR), Math.floor((whole % HOUR) / 60)]
  const rest = twoDigits(whole % 60)
  return hours > 0 ? `${hours}:${twoDigits(minutes)}:${rest}` : `${minutes}:${rest}`
}
export const formatClock = (seconds: number | null | undefined) => formatClipDuration(seconds) || '0:00'

/** How long ago a day was, as the library's sections say it. */
export function relativeDayLabel(time: string | number | Date, now = new Date()): string {
  const date = new Date(time)
  if (Number.isNaN(date.getTime())) return ''
  // Rounded: a day on which the clocks change is not 24 hours long.
  const days = Math.round((midnight(now).getTime() - midnight(date).getTime()) / DAY_MS)
  // A day still to come counts as today too.
  if (days <= 0) return 'Today'
  if (days === 1) return 'Yesterday'
  if (days < 7) return `${days} days ago`
  if (days < 14) return 'Last week'
  if (days < 30) return `${Math.round(days / 7)} weeks ago`
  if (days < 365) return `${Math.round(days / 30)} months ago`
  return `${Math.round(days / 365)} years ago`
}

/**
 * Wraps a formatter so that it only ever gets a valid date; anything unreadable gives an empty
 * text.
 */
const whenValid = (write: (date: Date) => string) => (time: string | number | Date) => {
  const date = new Date(time)
  return Number.isNaN(date.getTime()) ? '' : write(date)
}

export const monthAndDay = whenValid((date) => `${twoDigits(date.getMonth() + 1)}-${twoDigits(date.getDate())}`)
/**
 * Hours 0 and 12 both leave 0 after the division and are written as 12: 00:05 is "12:05 AM", 12:05
 * is "12:05 PM".
 */
export const clockTime = whenValid(
  (date) => `${date.getHours() % 12 || 12}:${twoDigits(date.getMinutes())} ${date.getHours() < 12 ? 'AM' : 'PM'}`,
)

export function storageSize(bytes: number): string {
  if (bytes <= 0) return '0 MB'
  if (bytes >= GIGABYTE) {
    const gigabytes = bytes / GIGABYTE
    // One decimal below ten: 3.24 gives "3.2 GB", 12.4 gives "12 GB".
    return `${gigabytes >= 10 ? Math.round(gigabytes) : Math.round(gigabytes * 10) / 10} GB`
  }
  // Anything stored shows as at least 1 MB.
  const count = Math.max(1, Math.round(bytes / MEGABYTE))
  // 999,600,000 bytes are below a gigabyte but round to 1000, which would read "1000 MB".
  return count === 1000 ? '1 GB' : `${count} MB`
}

export interface StorageUse {
  usedBytes: number
  limitBytes: number
}

/** "3.2 of 10 GB" in two parts; the unit stands once when both share it. */
export function storagePair({ usedBytes, limitBytes }: StorageUse): { used: string; limit: string } {
  const [used, limit] = [storageSize(usedBytes), storageSize(limitBytes)]
  // Includes the space: for "10 GB" it is " GB", which turns "3.2 GB" into "3.2", while "500 MB"
  // stays whole.
  const unit = limit.slice(limit.lastIndexOf(' '))
  return { used: used.endsWith(unit) ? used.slice(0, -unit.length) : used, limit }
}

/**
 * Stops at 100 when the limit is exceeded, and a limit of zero gives 0 rather than a division by
 * it.
 */
export const percentOf = (value: number, limit: number) =>
  limit > 0 ? Math.min(100, Math.round((value / limit) * 100)) : 0
