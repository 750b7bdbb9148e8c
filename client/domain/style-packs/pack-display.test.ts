/*
 * Checks the short texts for counts, times and triggers at the edges where rounding changes their
 * form, and the sifting of conditions from unknown sources.
 */
import { expect, test } from 'vitest'
import { compactCount, dedupeByJson, formatMinSec } from './pack-display.ts'
import { isKnownCondition, triggerLabel } from './trigger-display.ts'

// 99,999 rounds up to a whole 100 and so loses its decimal.
test.each([
  [999, '999'],
  [1000, '1k'],
  [1240, '1.2k'],
  [99_999, '100k'],
  [150_000, '150k'],
  [2_500_000, '2500k'],
])('%d saves are written as %s', (count, text) => expect(compactCount(count)).toBe(text))

// Rounding comes before the split into minutes, so 59.6 never reads 0:60.
test.each([
  [59.6, '1:00'],
  [0, '0:00'],
  [3600, '60:00'],
  [Number.NaN, undefined],
])('%d seconds are written as %s', (seconds, text) => expect(formatMinSec(seconds)).toBe(text))

test('shares and seconds are told to two decimals', () => {
  expect(triggerLabel({ lastPct: 0.125 }).params).toEqual({ percent: 12.5 })
  expect(triggerLabel({ fromStartSec: 2.346 }).params).toEqual({ seconds: 2.35 })
})

test('of conditions that came from anywhere, the known ones are told, each once', () => {
  const kill = { moment: 'kill' }
  // The copy of `kill` passes the check as well; only comparing the JSON removes it.
  const given = [kill, { ...kill }, null, 'kill', { moment: '<b>' }, { moment: 'custom', marker: {} }, { lastSec: 'x' }]
  expect(dedupeByJson(given.filter(isKnownCondition))).toEqual([kill])
})
