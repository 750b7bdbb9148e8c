/*
 * Checks the texts for durations, dates and storage, the comparing of game names and the limits of
 * the trim handles, mostly at values where rounding or a new day changes the result. Dates are
 * measured against a fixed `now`, so the tests do not depend on the clock.
 */
import { expect, test } from 'vitest'
import { formatCompactTime } from '../../core/time/relative-time.ts'
import { formatClipDuration, relativeDayLabel, storagePair, storageTexts } from './formats.ts'
import { isRealGameName, normalizeGameName } from '../games/game-names.ts'
import { clampTrimEnd, clampTrimStart } from './timeline.ts'

/**
 * Months count from 0, so this is 20 March, ten minutes past midnight: a time twenty minutes
 * earlier is already yesterday.
 */
const now = new Date(2026, 2, 20, 0, 10)

// Seconds are rounded before they are split up, so 3599.7 becomes a full hour and not "59:60".
test.each([
  [59.4, '0:59'],
  [3599.7, '1:00:00'],
  [0, ''],
])('a clip of %s s reads %j', (seconds, text) => {
  expect(formatClipDuration(seconds)).toBe(text)
})

test.each([
  [new Date(2026, 2, 19, 23, 50), 'Yesterday'],
  [new Date(2026, 2, 7, 12), 'Last week'],
  [new Date(2026, 1, 3), '2 months ago'],
])('%s was %s', (date, label) => {
  expect(relativeDayLabel(date, 'en-US', now)).toBe(label)
})

// 59.6 seconds already read as a minute. Eleven minutes ago, but on the day before, gives the
// weekday, and seven days ago gives the date.
test.each([
  [new Date(now.getTime() - 59_600), '1m'],
  [new Date(2026, 2, 19, 23, 59), 'Thu'],
  [new Date(2026, 2, 13, 12), 'Mar 13'],
])('a notification of %s says %s', (date, text) => {
  expect(formatCompactTime(date.toISOString(), 'en-US', now)).toBe(text)
})

// 999.6 MB would round to 1000 MB and so moves up to 1 GB. A single byte reads 1 MB, so that only
// nothing reads 0.
test.each([
  [999_400_000, 999_600_000, 'en-US', '999 MB', '1 GB'],
  [0, 1, 'en-US', '0 MB', '1 MB'],
  [3.24e9, 10e9, 'de-DE', '3,2 GB', '10 GB'],
  [3.24e9, 10e9, 'fr-FR', '3,2 Go', '10 Go'],
])('%s and %s bytes in %s', (usedBytes, limitBytes, locale, used, limit) => {
  expect(storageTexts({ usedBytes, limitBytes }, locale)).toEqual({ used, limit })
})

test.each([
  ['en-US', ['3.2', '']],
  ['ja-JP', ['3.2', 'GB']],
])('a shared unit stands once where the language allows it: %s', (locale, expected) => {
  const { used } = storagePair({ usedBytes: 3.24e9, limitBytes: 10e9 }, locale)
  expect([used.number, used.unit]).toEqual(expected)
})

test('a game is one game however its name is written, and Kestova is none', () => {
  expect(normalizeGameName('Rocket-League™')).toBe(normalizeGameName('rocket league'))
  expect(['desktop!', 'KESTOVA', ' ', 'Saltmere'].map(isRealGameName)).toEqual([false, false, false, true])
})

test('trim handles keep half a second between them', () => {
  // With the end at 5 the start stops at 4.5, and with the start at 5 the end stops at 5.5. In the
  // last case 7.8 + 0.5 would pass the clip's length of 8, and the length wins.
  expect([clampTrimStart(9, 5, 8), clampTrimEnd(1, 5, 8), clampTrimEnd(9, 7.8, 8)]).toEqual([4.5, 5.5, 8])
})
