const HOUR_SEC = 3600

/** "1h 5m", or below an hour "4:07". */
export function waitLabel(waitSec: number): string {
  const sec = Math.max(0, Math.ceil(waitSec))
  const minutes = Math.floor((sec % HOUR_SEC) / 60)
  if (sec >= HOUR_SEC) return `${Math.floor(sec / HOUR_SEC)}h ${minutes}m`
  return `${minutes}:${String(sec % 60).padStart(2, '0')}`
}

/** As the service tells published texts apart. */
export async function sourceHash(source: string): Promise<string> {
  const digest = await crypto.subtle.digest('SHA-256', new TextEncoder().encode(source))
  return [...new Uint8Array(digest)].map((byte) => byte.toString(16).padStart(2, '0')).join('')
}
