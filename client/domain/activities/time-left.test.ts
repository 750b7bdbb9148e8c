/*
 * Checks the time left against a fixed noon, then its wording in other languages.
 */
import { expect, test } from 'vitest'
import { activityTimeLeft } from './time-left.ts'

const noon = new Date('2026-05-01T12:00:00Z')

// Twenty seconds round to 0 minutes, 90 minutes to 2 hours and 36 hours to 2 days.
test.each([
  ['2026-05-01T12:00:20Z', 'ended'],
  ['2026-05-01T12:45:00', '45m'],
  ['2026-05-01T13:30:00Z', '2h'],
  ['2026-05-03T00:00:00+00:00', '2d'],
  ['soon', undefined],
  [null, undefined],
])('at noon, an end at %s', (end, left) => {
  expect(activityTimeLeft(end, noon, 'en-US')).toBe(left)
})

test.each([
  ['de-DE', '5 Tage'],
  ['ja-JP', '5 日'],
  ['zh-CN', '5天'],
])('five days in %s', (locale, left) => {
  expect(activityTimeLeft('2026-05-06T12:00:00Z', noon, locale)).toBe(left)
})
