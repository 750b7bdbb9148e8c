import { completedYears, MINIMUM_AGE_YEARS } from '../session/age.ts'
import { addMonths, type DayFormat, readDay, today, writeDay } from '../time/day.ts'

export const MAXIMUM_AGE_YEARS = 120

const DIGITS = 8

export type BirthDateCheck =
  | { readonly kind: 'empty' | 'partial' | 'invalid' | 'future' | 'tooOld' | 'underage' }
  | { readonly kind: 'ok'; readonly day: string }

/** Two digits of the month, two of the day and four of the year, in the order of the format. */
export function validateBirthDate(digits: string, format: DayFormat, now = today()): BirthDateCheck {
  if (!digits) return { kind: 'empty' }
  if (digits.length < DIGITS) return { kind: 'partial' }
  const day = readDay(digits, format)
  if (!day) return { kind: 'invalid' }
  if (day > now) return { kind: 'future' }
  const age = completedYears(day, now)
  if (age > MAXIMUM_AGE_YEARS) return { kind: 'tooOld' }
  return age < MINIMUM_AGE_YEARS ? { kind: 'underage' } : { kind: 'ok', day }
}

/** The first and the last day on which a player of today may have been born. */
export const birthDateLimits = () => ({
  first: addMonths(today(), -12 * MAXIMUM_AGE_YEARS),
  last: addMonths(today(), -12 * MINIMUM_AGE_YEARS),
})

export const birthDigitsOnly = (text: string) => text.replace(/\D/g, '').slice(0, DIGITS)

/** "MM / DD / YYYY", as far as it has been typed. */
export function formatBirthDigits(digits: string, format: DayFormat): string {
  const [first, second] = format.startsWith('YYYY') ? [4, 6] : [2, 4]
  return [digits.slice(0, first), digits.slice(first, second), digits.slice(second, DIGITS)].filter(Boolean).join(' / ')
}

/** A stored day as it would have been typed. */
export const typedBirthDate = (day: string | null | undefined, format: DayFormat) =>
  formatBirthDigits(birthDigitsOnly(writeDay(day ?? '', format)), format)
