/*
 * Checks that short and even negative durations read as one minute, that a part of zero is left
 * out, and that the locale sets the wording.
 */
import { expect, test } from 'vitest'
import { formatSessionDuration } from './session-duration.ts'

test.each([
  [59_000, 'en-US', '1 min'],
  [-5000, 'en-US', '1 min'],
  [120 * 60_000, 'en-US', '2 hr'],
  [125 * 60_000, 'en-US', '2 hr 5 min'],
  [65 * 60_000, 'de-DE', '1 Std. 5 Min.'],
])('%i ms in %s is %s', (ms, locale, text) => {
  expect(formatSessionDuration(ms, locale)).toBe(text)
})
