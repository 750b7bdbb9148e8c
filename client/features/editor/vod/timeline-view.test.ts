/*
 * Checks the pure functions that compute which part of a recording is visible, with views given in
 * plain seconds. Cases that involve division or logarithms are compared with a tolerance.
 */
import { expect, test } from 'vitest'
import {
  followPlayhead,
  fullView,
  panView,
  revealInView,
  trackStyle,
  viewAtZoomLevel,
  zoomLevel,
  zoomView,
} from './timeline-view.ts'

const HOURS = 4 * 3600
const view = (startSec: number, endSec: number) => ({ startSec, endSec })

test('zooming keeps the time under the pointer in place, and stops when ten seconds are visible', () => {
  // The pointer at 20 s is a fifth of the way across, and must still be so in the new 50 s view:
  // 20 - 0.2 * 50 = 10.
  const half = zoomView(fullView(100), 2, 20, 100)
  expect(half).toEqual(view(10, 60))
  expect(zoomView(half, 0.5, 0, 100)).toEqual(view(0, 100))
  const closest = viewAtZoomLevel(fullView(HOURS), 1, 7200, HOURS)
  expect(closest.endSec - closest.startSec).toBeCloseTo(10)
  expect(zoomLevel(closest, HOURS)).toBeCloseTo(1)
  expect(trackStyle(view(25, 75), 100)).toEqual({ left: '-50%', width: '200%' })
  // A recording shorter than ten seconds is already at its closest, so zooming leaves it whole.
  expect([zoomLevel(fullView(6), 6), zoomView(fullView(6), 2, 3, 6)]).toEqual([0, view(0, 6)])
})

test.each([
  ['a short section is brought near', view(500, 502), view(497.667, 504.333)],
  ['a longer one than the view fits in', view(0, 200), view(0, 250)],
  ['one that sticks out is centred', view(190, 210), view(150, 250)],
  ['one in sight changes nothing', view(120, 140), view(100, 200)],
])('%s', (_, target, expected) => {
  const shown = revealInView(view(100, 200), target, 1000)
  const middle = (expected.startSec + expected.endSec) / 2
  expect((shown.startSec + shown.endSec) / 2).toBeCloseTo(middle)
  // The two-second target asks for 2 / 0.3 = 6.67 s, which is less than the shortest view. The
  // length is therefore raised to ten, while the middle stays at 501.
  expect(shown.endSec - shown.startSec).toBeCloseTo(Math.max(10, expected.endSec - expected.startSec))
})

test.each([
  ['turns the page as play runs out of it', 199.9, 200.1, view(190.1, 290.1)],
  ['stays where the player looks', 300, 300.2, view(100, 200)],
  ['goes along with a jump', 300, 500, view(450, 550)],
  ['goes back with the playhead', 100.5, 99.5, view(49.5, 149.5)],
])('the view %s', (_, before, now, expected) => {
  // When the page turns, a tenth of the view stays behind the playhead: 200.1 - 10 = 190.1.
  const shown = followPlayhead(view(100, 200), before, now, 1000)
  expect([shown.startSec, shown.endSec].map((sec) => Math.round(sec * 10) / 10)).toEqual([
    expected.startSec,
    expected.endSec,
  ])
})

test('the view stops at the end of the recording', () => expect(panView(view(0, 50), 900, 100)).toEqual(view(50, 100)))
