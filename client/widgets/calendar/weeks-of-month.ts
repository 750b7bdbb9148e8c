import { addDays } from '../../core/time/day.ts'

const DAYS = 7
/** The most weeks that a month can touch. All months show this many, so that the calendar doesn't change its height. */
const WEEKS = 6
/** In all other languages, weeks begin on Monday. */
const SUNDAY_FIRST = new Set(['en-US', 'ja-JP', 'pt-BR'])

/** The weeks of the month that contains this day. Days of other months are undefined. */
export function weeksOfMonth(day: string, locale: string): (string | undefined)[][] {
  const month = day.slice(0, 8)
  const weekday = new Date(`${month}01T00:00Z`).getUTCDay()
  const before = SUNDAY_FIRST.has(locale) ? weekday : (weekday + DAYS - 1) % DAYS
  const dayAt = (index: number) => {
    const each = addDays(`${month}01`, index - before)
    return each.startsWith(month) ? each : undefined
  }
  return Array.from({ length: WEEKS }, (_, week) => Array.from({ length: DAYS }, (__, at) => dayAt(week * DAYS + at)))
}
