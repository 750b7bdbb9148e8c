const MINUTE = 60
const HOUR = 60 * MINUTE
const DAY = 24 * HOUR
const WEEK = 7 * DAY
const UNITS = { second: 1, minute: MINUTE, hour: HOUR, day: DAY, week: WEEK } as const
type Unit = keyof typeof UNITS

const formatters = new Map<string, unknown>()
function cached<Format>(key: string, create: () => Format): Format {
  if (!formatters.has(key)) formatters.set(key, create())
  return formatters.get(key) as Format
}

/** Whole seconds that have passed, and the largest unit that they fill. */
function elapsed(date: Date, now: Date): [count: number, unit: Unit] {
  const seconds = Math.max(0, Math.round((now.getTime() - date.getTime()) / 1000))
  const unit =
    seconds < MINUTE ? 'second' : seconds < HOUR ? 'minute' : seconds < DAY ? 'hour' : seconds < WEEK ? 'day' : 'week'
  return [Math.floor(seconds / UNITS[unit]), unit]
}

/** "5d", "5 Tg.", or "5 Tage" for a sentence: only English stays clear when it is narrow. */
export function formatTimeSpan(count: number, unit: Unit, locale: string, words: 'short' | 'long' = 'short'): string {
  const options = { style: 'unit', unit, unitDisplay: locale.startsWith('en') ? 'narrow' : words } as const
  return cached(`${locale} ${unit} ${words} span`, () => new Intl.NumberFormat(locale, options)).format(count)
}

/** The local midnight so many days before today's. */
export const midnight = (now: Date, daysBefore = 0) =>
  new Date(now.getFullYear(), now.getMonth(), now.getDate() - daysBefore)

/** For narrow columns: "5m" today, "Tue" this week, else "Mar 4". */
export function formatCompactTime(time: string, locale: string, now = new Date()): string {
  const date = new Date(time)
  if (Number.isNaN(date.getTime())) return ''
  if (date >= midnight(now)) return formatTimeSpan(...elapsed(date, now), locale)
  const isThisWeek = date >= midnight(now, 6)
  const options = isThisWeek ? ({ weekday: 'short' } as const) : ({ month: 'short', day: 'numeric' } as const)
  return cached(`${locale} ${isThisWeek}`, () => new Intl.DateTimeFormat(locale, options)).format(date)
}

/** "5 minutes ago", "yesterday". */
export function formatRelativeTime(
  time: string,
  locale: string,
  style: 'long' | 'narrow' = 'long',
  now = new Date(),
): string {
  const date = new Date(time)
  if (Number.isNaN(date.getTime())) return ''
  const [count, unit] = elapsed(date, now)
  // Only English stays clear when it is narrow; French would say "-5 min".
  const clear = style === 'narrow' && !locale.startsWith('en') ? 'short' : style
  const create = () => new Intl.RelativeTimeFormat(locale, { numeric: 'auto', style: clear })
  return cached(`${locale} ${style} relative`, create).format(-count, unit)
}
