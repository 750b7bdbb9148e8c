/*
 * Tests the formats around the limits where the unit changes.
 */
import { expect, test } from 'vitest'
import { formatDuration, formatMegabytes, formatMilliseconds, formatShortRelative } from './metric-formats.ts'

// The limit is compared before rounding, so 999.6 gives "1000 ms" and not "1.0 s". The relative
// times pass a fixed `now`, which keeps them independent of the clock.
test.each([
  [formatDuration(90_001), '1d 1h'],
  [formatDuration(3661), '1h 1m'],
  [formatDuration(61), '1m'],
  [formatDuration(45.2), '45s'],
  [formatMegabytes(1023.4), '1023 MB'],
  [formatMegabytes(1024), '1.0 GB'],
  [formatMilliseconds(999.6), '1000 ms'],
  [formatMilliseconds(1000), '1.0 s'],
  [formatShortRelative('2026-05-01T11:59:30Z', 'en-US', Date.parse('2026-05-01T12:00:00Z')), '30 sec. ago'],
  [formatShortRelative('2026-05-01T10:30:00Z', 'en-US', Date.parse('2026-05-01T12:00:00Z')), '1 hr. ago'],
  [formatShortRelative('2026-05-03T12:00:00Z', 'en-US', Date.parse('2026-05-01T12:00:00Z')), 'in 2 days'],
])('%s', (shown, wanted) => {
  expect(shown).toBe(wanted)
})
