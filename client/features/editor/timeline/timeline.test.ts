/*
 * Checks the timeline's calculations with plain numbers: percentages, trim limits, dragging,
 * pointer positions and the choice of tiles. Only the pointer test needs an element, which is
 * reduced to its rectangle.
 */
import { expect, test } from 'vitest'
import { tileStepSec, tileWindows } from './filmstrip-tiles.ts'
import { dragSpan, handleBounds, pointerSeconds, pointerSecondsFree, timeToPercent } from './span.ts'

test.each([
  [12, 10, 100],
  [-1, 10, 0],
  [2.5, 10, 25],
  [3, 0, 0],
])('second %s of %s is at %s %%', (sec, length, percent) => expect(timeToPercent(sec, length)).toBe(percent))

// The expected numbers are the lowest and highest start, then the lowest and highest end. In the
// second row, half a second must remain: 2.3 - 0.5 = 1.8 and 2 + 0.5 = 2.5.
test.each([
  ['a clip too short to trim', { startSec: 0, endSec: 0.4 }, 0.4, [0, 0, 0.4, 0.4]],
  ['a span shorter than half a second', { startSec: 2, endSec: 2.3 }, 10, [0, 1.8, 2.5, 10]],
  ['no length yet', { startSec: 0, endSec: 0 }, 0, [0, 0, 0, 0]],
])('the limits for the ends of %s', (_, span, length, expected) => {
  const { start, end } = handleBounds(span, length)
  expect([start.min, start.max, end.min, end.max].map((sec) => Number(sec.toFixed(3)))).toEqual(expected)
})

// The span was grabbed one second after its start. Moving to 20 asks for a start at 19, which is
// held at 10 - 4 = 6 so that the length is kept.
test.each([
  ['start', 9, [5.5, 6]],
  ['end', 1, [2, 2.5]],
  ['move', 20, [6, 10]],
  ['move', 0, [0, 4]],
] as const)('dragging a span by its %s to %s s stops in time', (kind, atSec, [startSec, endSec]) => {
  const span = { startSec: 2, endSec: 6 }
  const limits = { minSec: 0, maxSec: 10, minLength: 0.5, grabSec: 1 }
  expect(dragSpan(kind, span, atSec, limits)).toEqual({ startSec, endSec })
})

test('a pointer outside of the timeline counts as its end, unless it drags a handle', () => {
  const timeline = { getBoundingClientRect: () => ({ left: 100, width: 200 }) } as Element
  // The pointer is 50 px left of a timeline 200 px wide: -50 / 200 * 10 = -2.5.
  expect([pointerSeconds(timeline, 50, 10), pointerSecondsFree(timeline, 50, 10)]).toEqual([0, -2.5])
})

test('a zoomed timeline loads the visible tiles first, and no frames beyond the end', () => {
  const [durationSec, view] = [1000, { startSec: 600, endSec: 700 }]
  const stepSec = tileStepSec(durationSec, view, { width: 960, height: 54 }) ?? 0
  // Ten frames of 96 px fit across, so 83.3 * 10 / 100 is about 8.3, which rounds to three
  // halvings, a factor of 8.
  expect(durationSec / 12 / stepSec).toBe(8)
  const tiles = tileWindows(durationSec, view, stepSec)
  // Tiles are 125 s long. Their centres are compared with the view's middle at 650, so 625 comes
  // first, and 750 and 375 lie outside the view.
  expect(tiles.map(({ startSec }) => startSec)).toEqual([625, 500, 750, 375])
  // Only ten seconds remain after 120, so the last tile has 10 frames instead of 12.
  const last = tileWindows(130, { startSec: 100, endSec: 130 }, 1).find(({ startSec }) => startSec === 120)
  expect([last?.frames, last?.endSec]).toEqual([10, 130])
})

test('the strip of the whole clip is sharp enough while all of it is visible', () =>
  expect(tileStepSec(100, { startSec: 0, endSec: 100 }, { width: 900, height: 56 })).toBeUndefined())
