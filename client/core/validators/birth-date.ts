import { completedYears, MINIMUM_AGE_YEARS } from '../session/age.ts'

export const MAXIMUM_AGE_YEARS = 120

const DIGITS = 8

export type BirthDateCheck =
  | { readonly kind: 'empty' | 'partial' | 'invalid' | 'future' | 'tooOld' | 'underage' }
  | { readonly kind: 'ok'; readonly date: Date }

/** Two digits of the month, two of the day and four of the year. */
export function validateBirthDate(digits: string, today = new Date()): BirthDateCheck {
  if (!digits) return { kind: 'empty' }
  if (digits.length < DIGITS) return { kind: 'partial' }
  const [month, day, year] = [digits.slice(0, 2), digits.slice(2, 4), digits.slice(4, DIGITS)].map(Number)
  const date = new Date(year ?? NaN, (month ?? NaN) - 1, day)
  // The calendar moves 30 February on to March.
  if (birthDateDigits(date) !== digits) return { kind: 'invalid' }
  if (date > today) return { kind: 'future' }
  const age = completedYears(date, today)
  if (age > MAXIMUM_AGE_YEARS) return { kind: 'tooOld' }
  return age < MINIMUM_AGE_YEARS ? { kind: 'underage' } : { kind: 'ok', date }
}

export function birthDateDigits(date: Date | null | undefined): string {
  if (!date) return ''
  const [month, day] = [date.getMonth() + 1, date.getDate()].map((part) => String(part).padStart(2, '0'))
  return `${month}${day}${String(date.getFullYear()).padStart(4, '0')}`
}

export const birthDigitsOnly = (text: string) => text.replace(/\D/g, '').slice(0, DIGITS)

/** "MM / DD / YYYY", as far as it has been typed. */
export const formatBirthDigits = (digits: string) =>
  [digits.slice(0, 2), digits.slice(2, 4), digits.slice(4, DIGITS)].filter(Boolean).join(' / ')
