/*
 * Prepares the platform's data for display: cells and columns for tables whose fields aren't known
 * beforehand, and tiles for the main figures. Tables keep whatever the rows contain, while
 * `headlineTiles` picks fixed fields and formats them for the given locale.
 */
import type { OverwolfHeadline } from './overwolf-api.ts'

/** Any value in the platform's tables as a text. */
export function cellText(value: unknown, number: (value: number) => string): string {
  // Only missing values and empty texts become a dash; 0 and false are shown.
  if (value === null || value === undefined || value === '') return '–'
  if (typeof value === 'number') return number(value)
  // Objects and lists are written as JSON, because `String` would turn an object into '[object
  // Object]'.
  return typeof value === 'object' ? JSON.stringify(value) : String(value)
}

/** Left out, because it is the same in every row. */
const OWN_APP = 'app_id'

/** The columns of all rows, in the order in which they first appear. */
export const columnsOf = (rows: readonly Readonly<Record<string, unknown>>[]) =>
  [...new Set(rows.flatMap((row) => Object.keys(row)))].filter((name) => name !== OWN_APP)

interface Tile {
  readonly key: string
  readonly value: string
  readonly detail: string
}

/**
 * Cuts a moment down to its day: '2026-12-31T08:00:00Z' becomes '2026-12-31'. Nothing is converted
 * between time zones, and a missing moment gives an empty text.
 */
const isoDay = (moment: string | null | undefined) => moment?.slice(0, 10) ?? ''

/** The platform's main figures, as far as they exist, in the language of the staff member. */
export function headlineTiles(headline: OverwolfHeadline, locale: string, vsLastWeek: (change: string) => string) {
  // Creates the formatter once and returns a function that reuses it.
  const write = (options: Intl.NumberFormatOptions = {}) => {
    const format = new Intl.NumberFormat(locale, options)
    return (value: number) => format.format(value)
  }
  const [count, dollars] = [write(), write({ style: 'currency', currency: 'USD' })]
  const twoDecimals = write({ minimumFractionDigits: 2, maximumFractionDigits: 2 })
  const oneDecimal = write({ minimumFractionDigits: 1, maximumFractionDigits: 1 })

  const { netRevenueChangePct: change } = headline
  // The formatter writes a minus but no plus, so the plus is added here: 12.5 becomes '+12.5%', -3
  // becomes '-3.0%' and 0 becomes '+0.0%'. Without a number there is no comparison.
  const changed = typeof change === 'number' ? vsLastWeek(`${change >= 0 ? '+' : ''}${oneDecimal(change)}%`) : undefined
  // Each row holds the key, the value, its formatter and an optional detail, in the order of the
  // tiles. The first detail joins the date and the change with a dot and leaves out whichever is
  // missing.
  const rows: [string, number | null | undefined, (value: number) => string, string?][] = [
    [
      'netRevenueYesterday',
      headline.netRevenueYesterday,
      dollars,
      [headline.netRevenueYesterdayDate, changed].filter(Boolean).join(' · '),
    ],
    ['netRevenueLast30Days', headline.netRevenueLast30Days, dollars],
    ['dailyActiveUsers', headline.dailyActiveUsers, count, isoDay(headline.dailyActiveUsersDate)],
    ['monthlyActiveUsers', headline.monthlyActiveUsers, count],
    ['installs', headline.installs, count, isoDay(headline.installsDate)],
    [
      'arpdau',
      headline.arpdauYesterdayCents,
      (cents) => `${twoDecimals(cents)}¢`,
      isoDay(headline.arpdauYesterdayDate),
    ],
    ['netCpm', headline.netCpmYesterday, dollars, isoDay(headline.netCpmYesterdayDate)],
  ]
  // Drops rows whose value isn't a number, but keeps a value of 0.
  return rows.flatMap(([key, value, say, detail = '']): Tile[] =>
    typeof value === 'number' ? [{ key, value: say(value), detail }] : [],
  )
}
