import { readServiceTime } from '../../../shared/service-time.ts'

const MINUTE_MS = 60_000
const HOUR = 60
const DAY = 24 * HOUR

/** Until when an activity goes on: "45m", "2h", "3d"; `ended` from its last half minute on. Nothing for one without an end. */
export function activityTimeLeft(expiresAt: string | null | undefined, now: Date): string | undefined {
  if (!expiresAt) return undefined
  const end = readServiceTime(expiresAt)
  if (Number.isNaN(end)) return undefined
  const minutes = Math.round((end - now.getTime()) / MINUTE_MS)
  if (minutes <= 0) return 'ended'
  if (minutes < HOUR) return `${minutes}m`
  return minutes < DAY ? `${Math.round(minutes / HOUR)}h` : `${Math.round(minutes / DAY)}d`
}
