/*
 * Checks how seconds are written as the text of a time field, and which texts are read back.
 */
import { expect, test } from 'vitest'
import { formatTimeField, parseTimeField } from './time-field.ts'

// 59.96 s is rounded to 600 tenths before the minutes are split off, which gives 1:00.0 instead of
// 0:60.0.
test.each([
  [5, '0:05.0'],
  [59.96, '1:00.0'],
  [75.3, '1:15.3'],
  [720, '12:00.0'],
  [-3, '0:00.0'],
])('%s s is shown as %s', (seconds, text) => expect(formatTimeField(seconds)).toBe(text))

test.each([
  ['75', 75],
  [' 1:05.5 ', 65.5],
  ['1:02:03', 3723],
  ['1:60', undefined],
  ['1.5:10', undefined],
  ['1:2:3:4', undefined],
  ['', undefined],
  ['-5', undefined],
  ['5:', undefined],
])('"%s" is read as %s s', (text, seconds) => expect(parseTimeField(text)).toBe(seconds))
