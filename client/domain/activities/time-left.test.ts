import { expect, test } from 'vitest'
import { activityTimeLeft } from './time-left.ts'

test.each([
  ['2026-05-01T12:00:20Z', 'ended'],
  ['2026-05-01T12:45:00', '45m'],
  ['2026-05-01T13:30:00Z', '2h'],
  ['2026-05-03T00:00:00+00:00', '2d'],
  ['soon', undefined],
  [null, undefined],
])('at noon, an end at %s', (end, left) => {
  expect(activityTimeLeft(end, new Date('2026-05-01T12:00:00Z'))).toBe(left)
})
