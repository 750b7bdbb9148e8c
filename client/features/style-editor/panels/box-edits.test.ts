/*
 * Checks that typing one number of a box yields a whole valid box, with the position adjusted to
 * the size.
 */
import { expect, test } from 'vitest'
import { changeCameraBox, changeClipBox } from './box-edits.ts'

const box = (xPercent: number, widthPercent: number) => ({ xPercent, yPercent: 0, widthPercent, heightPercent: 1 })

// The size is rounded before the position is limited: 0.6665 becomes 0.667, which leaves 0.333, so
// x moves from 0.5 to 0.333. A clip typed as 5 wide is cut to 3; its room is then 1 - 3 = -2, and
// x must lie between -2 and 0.
test.each([
  ['a camera as narrow as can be', changeCameraBox, 'widthPercent', 0.02, box(0.2, 0.3), box(0.2, 0.05)],
  ['a camera pushed to the edge', changeCameraBox, 'xPercent', 0.99, box(0.2, 0.3), box(0.7, 0.3)],
  [
    'a camera that grows back into the frame',
    changeCameraBox,
    'widthPercent',
    0.6665,
    box(0.5, 0.3),
    box(0.333, 0.667),
  ],
  ['a clip zoomed in', changeClipBox, 'widthPercent', 5, box(0.5, 1), box(0, 3)],
  ['a clip that covers the frame', changeClipBox, 'widthPercent', 3, box(-2.5, 3), box(-2, 3)],
  ['a clip almost out of sight', changeClipBox, 'xPercent', -2.9, box(0, 1), box(-0.9, 1)],
  [
    'a clip that was fitted into the frame until now',
    changeClipBox,
    'xPercent',
    0.1,
    { ...box(0, 1), yPercent: 0.341796875, heightPercent: 0.31640625 },
    { ...box(0.1, 1), yPercent: 0.342, heightPercent: 0.316 },
  ],
] as const)('%s', (_, change, field, value, before, after) => {
  expect(change(before, field, value)).toEqual(after)
})
