const DAY_MS = 24 * 3_600_000

// Sweden writes days as records do: 2026-12-24.
const newYork = new Intl.DateTimeFormat('sv-SE', { timeZone: 'America/New_York', dateStyle: 'short' })

/** Days as whole numbers, so that they can be counted on. */
export const dayNumber = (day: string): number => Date.parse(day) / DAY_MS
export const writtenDay = (day: number): string => new Date(day * DAY_MS).toISOString().slice(0, 10)

/** The day that a moment belongs to in all figures: New York's. */
export const dayOf = (time: number | string): number => dayNumber(newYork.format(new Date(time)))

/** So many days in a row; the last one is `last`. */
export const daysUpTo = (last: number, count: number): number[] =>
  Array.from({ length: count }, (_, index) => last - count + 1 + index)
