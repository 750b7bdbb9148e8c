const HOUR_SEC = 3600

/** "1h 5m", or below an hour "4:07". */
export function waitLabel(waitSec: number): string {
  const sec = Math.max(0, Math.ceil(waitSec))
  const minutes = Math.floor((sec % HOUR_SEC) / 60)
  if (sec >= HOUR_SEC) return `${Math.floor(sec / HOUR_SEC)}h ${minutes}m`
  return `${minutes}:${String(sec % 60).padStart(2, '0')}`
}
