/*
 * Checks that daysLeft counts calendar days, not spans of 24 hours.
 */
import { expect, test } from 'vitest'
import { daysLeft } from './deal-texts.ts'

/**
 * Months count from 0, so this is 1 May, 22:00.
 */
const now = new Date(2026, 4, 1, 22)

test.each([
  ['later today', new Date(2026, 4, 1, 23), 0],
  ['an hour after midnight', new Date(2026, 4, 2, 1), 1],
  ['in a week', new Date(2026, 4, 8, 23), 7],
  ['after that', new Date(2026, 4, 9, 0), null],
  ['over', new Date(2026, 4, 1, 21), null],
])('an offer that ends %s', (_case, end, days) => expect(daysLeft(end.toISOString(), now)).toBe(days))
