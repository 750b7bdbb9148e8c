/*
 * Turns a wait in seconds into a short text, in hours and minutes from one hour on and as minutes
 * and seconds below it.
 */
import { formatTimeSpan } from '../../../core/time/relative-time.ts'
import { formatMinutesSeconds } from '../../../widgets/player/format-clip-time.ts'

const HOUR_SEC = 3600

/** "1h 5m" or, below an hour, "4:07". */
export function waitLabel(waitSec: number, locale: string): string {
  // Rounding comes first, so 3599.2 becomes 3600 and is shown in hours.
  const sec = Math.max(0, Math.ceil(waitSec))
  if (sec < HOUR_SEC) return formatMinutesSeconds(sec)
  const [hours, minutes] = [Math.floor(sec / HOUR_SEC), Math.floor((sec % HOUR_SEC) / 60)]
  return `${formatTimeSpan(hours, 'hour', locale)} ${formatTimeSpan(minutes, 'minute', locale)}`
}
