/*
 * Drives a drag through its beginning and two moves, with the bounds held in a variable, and
 * checks where the window ends up.
 */
import { expect, test } from 'vitest'
import type { Rectangle } from '../runtime.ts'
import { createWindowDrag, type DragMessage } from './window-drag.ts'

const START = { x: 100, y: 100, width: 400, height: 300 }

// In the last case 400 - 390 would leave 10, so the width stops at 200 and x at 100 + 400 - 200 =
// 300.
test.each<[string, DragMessage['edges'], [number, number], Rectangle]>([
  ['the whole window', [0, 0], [30, -20], { x: 130, y: 80, width: 400, height: 300 }],
  ['its right edge', [1, 0], [30, 50], { x: 100, y: 100, width: 430, height: 300 }],
  ['its upper left corner', [-1, -1], [-10, -20], { x: 90, y: 80, width: 410, height: 320 }],
  ['its left edge past the smallest size', [-1, 0], [390, 0], { x: 300, y: 100, width: 200, height: 300 }],
])('pulls %s', async (_what, edges, [x, y], wanted) => {
  let bounds: Rectangle = START
  const drag = createWindowDrag({
    bounds: () => bounds,
    setBounds: async (next) => {
      bounds = next
    },
    handOver: () => false,
    minWidth: 200,
    minHeight: 200,
  })
  drag({ kind: 'drag', phase: 'begin', x: 0, y: 0, edges })
  drag({ kind: 'drag', phase: 'move', x: 5, y: 5, edges })
  await Promise.resolve()
  // Distances count from the beginning of the drag, so the first case ends at x = 100 + 30, not
  // 105 + 30.
  drag({ kind: 'drag', phase: 'move', x, y, edges })
  await new Promise(setImmediate)
  expect(bounds).toEqual(wanted)
})
