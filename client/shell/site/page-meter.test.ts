/*
 * Checks the meter's arithmetic from scroll position to live segments and tone, in a 700 px
 * window.
 */
import { expect, test } from 'vitest'
import { liveSegmentCount, meterSegmentCount, meterTone, pageProgress } from './page-meter.ts'

test.each([
  [0, 5000, 18, 'mint'],
  [2500, 5000, 8, 'yellow'],
  [4300, 5000, 0, 'pink'],
  [0, 700, 18, 'mint'],
])('scrolled by %i of %i px: %i segments, %s', (top, height, live, tone) => {
  // A 320 px strip has floor(324 / 18) = 18 segments; at 2500 of 4300 scrollable px, ceil(0.419 ×
  // 18) = 8 stay live.
  const progress = pageProgress(top, height, 700)
  expect([liveSegmentCount(progress, meterSegmentCount(320)), meterTone(progress)]).toEqual([live, tone])
})
