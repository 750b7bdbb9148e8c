import { formatMinutesSeconds } from '../../../widgets/player/format-clip-time.ts'

const HOUR_SEC = 3600

/** "1h 5m", or below an hour "4:07". */
export function waitLabel(waitSec: number): string {
  const sec = Math.max(0, Math.ceil(waitSec))
  if (sec < HOUR_SEC) return formatMinutesSeconds(sec)
  return `${Math.floor(sec / HOUR_SEC)}h ${Math.floor((sec % HOUR_SEC) / 60)}m`
}
