/*
 * Checks the limits and rounding of shown gains, such as 33.3 to 35, and that percentages survive
 * the round trip.
 */
import { expect, test } from 'vitest'
import { gainToPercent, percentToGain } from './mic-gain.ts'

test.each([
  [1, 100],
  [0.333, 35],
  [1.024, 100],
  [2.5, 200],
  [-1, 0],
  [undefined, 100],
  [Number.NaN, 100],
])('a gain of %s is shown as %i %%', (gain, percent) => {
  expect(gainToPercent(gain)).toBe(percent)
  expect(gainToPercent(percentToGain(percent))).toBe(percent)
})
