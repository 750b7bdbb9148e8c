/**
 * Turns raw metrics into short texts, choosing the unit by size. The lengths here are in seconds.
 */
const [MINUTE, HOUR, DAY] = [60, 3600, 86_400]

/** "2d 7h", "3h 12m", "4m" or "45s" */
export function formatDuration(seconds: number): string {
  // 90,001 seconds are 1 day and 3,601 seconds over, so "1d 1h"; the smaller units are dropped.
  const days = Math.floor(seconds / DAY)
  const hours = Math.floor((seconds % DAY) / HOUR)
  const minutes = Math.floor((seconds % HOUR) / MINUTE)
  if (days > 0) return `${days}d ${hours}h`
  if (hours > 0) return `${hours}h ${minutes}m`
  return minutes > 0 ? `${minutes}m` : `${Math.round(seconds)}s`
}

export const formatMegabytes = (size: number) =>
  size >= 1024 ? `${(size / 1024).toFixed(1)} GB` : `${Math.round(size)} MB`

export const formatMilliseconds = (ms: number) => (ms >= 1000 ? `${(ms / 1000).toFixed(1)} s` : `${Math.round(ms)} ms`)

export const formatPercent = (percent: number) => `${percent.toFixed(1)}%`

/** "8 sec. ago", "in 2 hr." */
export function formatShortRelative(time: string, locale: string, now = Date.now()): string {
  // Negative for the past, which is what makes the format say "ago".
  const seconds = (Date.parse(time) - now) / 1000
  const size = Math.abs(seconds)
  const [unit, length] =
    size < MINUTE
      ? (['second', 1] as const)
      : size < HOUR
        ? (['minute', MINUTE] as const)
        : size < DAY
          ? (['hour', HOUR] as const)
          : (['day', DAY] as const)
  const format = new Intl.RelativeTimeFormat(locale, { numeric: 'auto', style: 'short' })
  // Rounded after the unit was chosen, so 59.7 minutes show as 60 minutes. Halves round up: 90
  // minutes ago is -1.5 and gives "1 hr. ago", while 90 minutes ahead gives 2 hours.
  return format.format(Math.round(seconds / length), unit)
}
