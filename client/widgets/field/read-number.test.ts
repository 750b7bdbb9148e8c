/*
 * Checks that "1.500" is 1.5 in English but 1500 in German, and that hexadecimal, exponents, a
 * lone sign and a number too large to be finite give undefined.
 */
import { expect, test } from 'vitest'
import { readNumber } from './read-number.ts'

test.each([
  ['en-US', '1,500', 1500],
  ['en-US', '1.500', 1.5],
  ['en-US', '7,5', 7.5],
  ['de-DE', '1.500', 1500],
  ['de-DE', '-1.234.567,25', -1_234_567.25],
  ['de-DE', '7.5', 7.5],
  ['fr-FR', '1 500,5', 1500.5],
  ['ja-JP', '１，５００', 1500],
  ['en-US', '−.5', -0.5],
  ['en-US', '0x10', undefined],
  ['en-US', '1e3', undefined],
  ['en-US', '-', undefined],
  ['en-US', '12 500', undefined],
  ['en-US', '9'.repeat(400), undefined],
])('in %s, "%s" is read as %s', (locale, typed, value) => {
  expect(readNumber(typed, locale)).toBe(value)
})
