import { addDays } from '../../core/time/day.ts'

const DAYS = 7
/** The most that a month reaches into; always drawn, so that nothing jumps from month to month. */
const WEEKS = 6
/** In the other languages, weeks begin on Monday. */
const SUNDAY_FIRST = new Set(['en-US', 'ja-JP', 'pt-BR'])

/** The weeks around a day's month, with gaps where they belong to its neighbours. */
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
