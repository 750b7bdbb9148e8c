/*
 * Checks release numbers of unequal length, with parts of two digits, and without any number.
 */
import { expect, test } from 'vitest'
import { isNewerVersion } from './version.ts'

test.each([
  ['3.4', '3.4.0', false],
  ['3.4.1', '3.4.0', true],
  ['3.9.9', '3.10.0', false],
  ['soon', '3.4.0', false],
])('%s is newer than %s: %s', (version, than, expected) => {
  expect(isNewerVersion(version, than)).toBe(expected)
})
