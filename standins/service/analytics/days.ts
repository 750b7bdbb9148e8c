const DAY_MS = 24 * 3_600_000

// Swedish dates have the same form as our records: 2026-12-24.
const newYork = new Intl.DateTimeFormat('sv-SE', { timeZone: 'America/New_York', dateStyle: 'short' })

/** Converts days to whole numbers, so that one can calculate with them. */
export const dayNumber = (day: string): number => Date.parse(day) / DAY_MS
export const writtenDay = (day: number): string => new Date(day * DAY_MS).toISOString().slice(0, 10)

/** The day to which a time belongs in all statistics. Days begin at midnight in New York. */
export const dayOf = (time: number | string): number => dayNumber(newYork.format(new Date(time)))

/** This many days in a row, up to `last`. */
export const daysUpTo = (last: number, count: number): number[] =>
  Array.from({ length: count }, (_, index) => last - count + 1 + index)
