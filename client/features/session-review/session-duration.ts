const MINUTE_MS = 60_000

/** "1 hr 5 min" in the right language; at least one minute. */
export function formatSessionDuration(ms: number, locale: string): string {
  const minutes = Math.max(1, Math.round(ms / MINUTE_MS))
  const write = (count: number, unit: 'hour' | 'minute') =>
    count > 0 ? [new Intl.NumberFormat(locale, { style: 'unit', unit, unitDisplay: 'short' }).format(count)] : []
  return [...write(Math.floor(minutes / 60), 'hour'), ...write(minutes % 60, 'minute')].join(' ')
}
