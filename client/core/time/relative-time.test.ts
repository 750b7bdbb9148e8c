import { expect, test } from 'vitest'
import { formatCompactTime, formatRelativeTime } from './relative-time.ts'

test.each([
  ['en-US', '5m ago'],
  ['fr-FR', 'il y a 5 min'],
  ['de-DE', 'vor 5 Min.'],
])('a short time ago in %s', (locale, words) => {
  const now = new Date('2026-03-04T12:05:00Z')
  expect(formatRelativeTime('2026-03-04T12:00:00Z', locale, 'narrow', now).replaceAll('\u00A0', ' ')).toBe(words)
})

test.each([
  ['en-US', '5h'],
  ['de-DE', '5 Std.'],
  ['ja-JP', '5 時間'],
])('hours in a narrow column in %s', (locale, words) => {
  const now = new Date(2026, 2, 4, 12)
  const time = new Date(2026, 2, 4, 7).toISOString()
  expect(formatCompactTime(time, locale, now).replaceAll('\u00A0', ' ')).toBe(words)
})
