/*
 * Checks railLayout on both sides of its limits: 1058 - 52 leaves 1006, exactly 910 of ads, 72 of
 * captions and 24 of gaps.
 */
import { expect, test } from 'vitest'
import { railLayout } from './ad-places.ts'

test.each([
  [1058, [60, 600, 250]],
  [1057, [600, 250]],
  [900, [60, 600]],
  [772, [60, 600]],
  [771, [60, 300]],
  [471, [300]],
])('a window %i px high has room for ads of %j', (height, expected) => {
  expect(railLayout(height).map((slot) => slot.height)).toEqual(expected)
})
