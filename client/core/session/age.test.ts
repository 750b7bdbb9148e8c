/*
 * Checks the age limit on both sides of the thirteenth birthday, with the clock held at one local
 * day.
 */
import { expect, test, vi } from 'vitest'
import { isMinor } from './age.ts'

test.each([
  ['2013-12-31', false],
  ['2014-01-01', true],
  ['2013-12-30T00:00:00.000Z', false],
  ['', false],
  ['soon', false],
])('on 31 December 2026 someone born on "%s" is a minor: %s', (birthDate, expected) => {
  vi.useFakeTimers({ now: new Date(2026, 11, 31, 9) })
  expect(isMinor(birthDate)).toBe(expected)
})
