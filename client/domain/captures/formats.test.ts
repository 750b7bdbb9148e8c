import { expect, test } from 'vitest'
import { formatCompactTime } from '../../core/time/relative-time.ts'
import { formatClipDuration, relativeDayLabel, storagePair, storageSize } from './formats.ts'
import { isRealGameName, normalizeGameName } from './names.ts'
import { clampTrimEnd, clampTrimStart } from './timeline.ts'

const now = new Date(2026, 2, 20, 0, 10)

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

test.each([
  [new Date(now.getTime() - 59_600), '1m'],
  [new Date(2026, 2, 19, 23, 59), 'Thu'],
  [new Date(2026, 2, 13, 12), 'Mar 13'],
])('a notification of %s says %s', (date, text) => {
  expect(formatCompactTime(date.toISOString(), 'en-US', now)).toBe(text)
})

test('sizes never read as 1000 of their unit', () => {
  expect([999_400_000, 999_600_000, 1, 0].map(storageSize)).toEqual(['999 MB', '1 GB', '1 MB', '0 MB'])
  expect(storagePair({ usedBytes: 3.24e9, limitBytes: 10e9 })).toEqual({ used: '3.2', limit: '10 GB' })
})

test('a game is one game however its name is written, and Kestova is none', () => {
  expect(normalizeGameName('Rocket-League™')).toBe(normalizeGameName('rocket league'))
  expect(['desktop!', 'KESTOVA', ' ', 'Saltmere'].map(isRealGameName)).toEqual([false, false, false, true])
})

test('trim handles keep half a second between them', () => {
  expect([clampTrimStart(9, 5, 8), clampTrimEnd(1, 5, 8), clampTrimEnd(9, 7.8, 8)]).toEqual([4.5, 5.5, 8])
})
