import { daysInWords } from '../../../core/time/day.ts'

// These figures look the same in all languages, because staff compare them with each other and with the platform's.
const LOCALE = 'en-US'
const format = (options: Intl.NumberFormatOptions = {}) => {
  const known = new Intl.NumberFormat(LOCALE, options)
  return (value: number) => known.format(value)
}
const decimals = (digits: number) => ({ minimumFractionDigits: digits, maximumFractionDigits: digits })

export const inCount = format()
export const withOneDecimal = format(decimals(1))
export const withTwoDecimals = format(decimals(2))
export const inWholeDollars = format({ style: 'currency', currency: 'USD', maximumFractionDigits: 0 })
export const inDollars = format({ style: 'currency', currency: 'USD' })
/** "+12.5", "-3" or "0" */
export const asChange = format({ maximumFractionDigits: 1, signDisplay: 'exceptZero' })
export const asWeeklyChange = format({ ...decimals(1), signDisplay: 'exceptZero' })
/** "Dec 24" */
export const shortDay = daysInWords(LOCALE, { month: 'short', day: 'numeric' })

export const sumOf = (values: readonly number[]) => values.reduce((sum, value) => sum + value, 0)

const DAY_MS = 86_400_000
export const daysBetween = (from: string, to: string) => Math.round((Date.parse(to) - Date.parse(from)) / DAY_MS)

/** Swedish dates have the same form as the service's. */
const newYorkDay = new Intl.DateTimeFormat('sv-SE', { timeZone: 'America/New_York', dateStyle: 'short' })
export const todayInNewYork = () => newYorkDay.format(Date.now())

/** For each of these days, the entry of the other list; null if there is none. */
export function onDays<Day extends { readonly date: string }>(
  dates: readonly string[],
  list: readonly Day[] | undefined,
  field: (day: Day) => number | null,
): (number | null)[] {
  const byDate = new Map(list?.map((day) => [day.date, day]))
  return dates.map((date) => {
    const day = byDate.get(date)
    return day ? field(day) : null
  })
}

export const hasValues = (values: readonly (number | null)[]) => values.some((value) => value !== null)
