import { readServiceTime } from '../../../shared/service-time.ts'
import { formatTimeSpan } from '../../core/time/relative-time.ts'

const MINUTE_MS = 60_000
const HOUR = 60
const DAY = 24 * HOUR

/** Until when an activity goes on: "45m", "2h", "3d"; `ended` from its last half minute on. Nothing for one without an end. */
export function activityTimeLeft(expiresAt: string | null | undefined, now: Date, locale: string): string | undefined {
  if (!expiresAt) return undefined
  const end = readServiceTime(expiresAt)
  if (Number.isNaN(end)) return undefined
  const minutes = Math.round((end - now.getTime()) / MINUTE_MS)
  if (minutes <= 0) return 'ended'
  if (minutes < HOUR) return formatTimeSpan(minutes, 'minute', locale, 'long')
  if (minutes < DAY) return formatTimeSpan(Math.round(minutes / HOUR), 'hour', locale, 'long')
  return formatTimeSpan(Math.round(minutes / DAY), 'day', locale, 'long')
}
