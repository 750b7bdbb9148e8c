// A day, such as a birthday, is kept as the service writes it: "2026-03-04". It is the same day everywhere, so it stays a
// text: a moment would fall on the day before, or after, in another time zone. What is reckoned with days here is in UTC
// from end to end, because other calendars have skipped a day or a midnight.

/** The ways in which forms write a day. */
export type DayFormat = 'YYYY-MM-DD' | 'YYYY/MM/DD' | 'MM/DD/YYYY' | 'DD/MM/YYYY' | 'DD.MM.YYYY'

/** How players of a language write a day in digits. */
export function dayFormatOf(locale: string): DayFormat {
  if (locale.startsWith('en')) return 'MM/DD/YYYY'
  if (locale.startsWith('de')) return 'DD.MM.YYYY'
  return /^(ja|zh)/.test(locale) ? 'YYYY/MM/DD' : 'DD/MM/YYYY'
}

const YEAR_FIRST = /^(\d{4})(\d\d)(\d\d)$/
const YEAR_LAST = /^(\d\d)(\d\d)(\d{4})$/
const WITH_GAPS = /^(\d{1,4})[\s./-]+(\d{1,2})[\s./-]+(\d{1,4})$/

const inDigits = (value: string | number, length = 2) => String(value).padStart(length, '0')
const dayInUtc = (date: Date) => date.toISOString().slice(0, 10)

/** Today, where the player is. */
export const today = (now = new Date()): string =>
  `${inDigits(now.getFullYear(), 4)}-${inDigits(now.getMonth() + 1)}-${inDigits(now.getDate())}`

/** What was typed or pasted as a day: "3/4/2026" and "03042026", too. Nothing if the calendar has no such day. */
export function readDay(text: string, format: DayFormat = 'YYYY-MM-DD'): string | undefined {
  const plain = text.normalize('NFKC').trim() // Japanese keyboards write wide digits
  const parts = (format.startsWith('YYYY') ? YEAR_FIRST : YEAR_LAST).exec(plain) ?? WITH_GAPS.exec(plain)
  if (!parts) return undefined
  const [, first = '', second = '', third = ''] = parts
  const isDayFirst = format.startsWith('DD') || plain.includes('.') // "24.12.2026"
  const withYearLast = isDayFirst ? [third, second, first] : [third, first, second]
  const [year, month = '', date = ''] = first.length === 4 ? [first, second, third] : withYearLast
  const day = `${year}-${inDigits(month)}-${inDigits(date)}`
  // Moves 30 February on to March, and the year 26 to 1926.
  return dayInUtc(new Date(Date.UTC(Number(year), Number(month) - 1, Number(date)))) === day ? day : undefined
}

export function writeDay(day: string, format: DayFormat): string {
  const [year = '', month = '', date] = day.split('-')
  return date ? format.replace('YYYY', year).replace('MM', month).replace('DD', date) : day
}

/** Formats days as text, such as "March 4, 2026". */
export function daysInWords(locale: string, options: Intl.DateTimeFormatOptions = { dateStyle: 'long' }) {
  const words = new Intl.DateTimeFormat(locale, { ...options, timeZone: 'UTC' })
  return (day: string) => words.format(new Date(`${day}T00:00Z`))
}

export function addDays(day: string, count: number): string {
  const date = new Date(`${day}T00:00Z`)
  date.setUTCDate(date.getUTCDate() + count)
  return dayInUtc(date)
}

/** The same day of another month, or the last one of a shorter month. */
export function addMonths(day: string, count: number): string {
  const [year = NaN, month = NaN, date = NaN] = day.split('-').map(Number)
  const last = new Date(Date.UTC(year, month + count, 0))
  return addDays(dayInUtc(last), Math.min(0, date - last.getUTCDate()))
}
