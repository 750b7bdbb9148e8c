/*
 * Checks the calculations for elements, for boxes and for the visibility of the rotation handle
 * with fixed numbers. The larger frame has one pixel per unit, so sizes in units can be read as
 * pixels there. Elements go through the schema, which supplies the fields that a test leaves out.
 */
import { expect, test } from 'vitest'
import { elementSchema } from '../../../../shared/style-packs/pack.ts'
import { boxGuides, dragBox } from './box-drag.ts'
import { elementBox, elementSize, moveElement, scaleElement, stretchElement, wrapDegrees } from './element-geometry.ts'
import { isTurnHandleSeen } from './hit-box.ts'

const frame = { width: 1920, height: 1080 }
const element = (fields: object) => elementSchema.parse({ id: 'a', name: 'A', ...fields })
const text = (fields: object) => element({ type: 'text', text: { content: 'Hi', sizeUnits: 100 }, ...fields })

test('the size of letters is estimated until they have been drawn', () => {
  const { width, height } = elementSize(text({ maxWidthPercent: 0.5 }), frame)
  // Two letters of 100 * 0.55 make 110, and one row of 100 * 1.15 makes 115; `closeTo` allows for
  // floating-point error.
  expect([width, height]).toEqual([expect.closeTo(110), expect.closeTo(115)])
  expect(elementSize(element({ type: 'square', heightUnits: 80 }), { width: 960, height: 540 })).toEqual({
    width: 80,
    height: 40,
  })
})

test.each([
  [5, 0.05, { x: 0.05 }],
  [7, 0.0536, {}],
])('an element that ends %i pixels from a line', (px, xPercent, guides) => {
  const square = element({ type: 'square', anchor: 'top-left' })
  // The line is at 96 pixels. An edge at 101 is 5 away and snaps to it; one at 103 is 7 away and
  // stays at 103 / 1920 = 0.0536.
  const travel = { x: 0.05 * frame.width + px, y: 300 }
  expect(moveElement(square, elementSize(square, frame), frame, travel, true)).toMatchObject({ xPercent, guides })
})

test('a rotated element is resized along its own side', () => {
  const square = element({ type: 'square', rotationDeg: 90 })
  const box = elementBox(square, elementSize(square, frame), frame)
  // At 90 degrees, 40 pixels down lie along the element's width: 160 becomes 200, and the middle
  // moves down by 20, which is 20 / 1080 = 0.0185.
  const pulled = stretchElement(square, box, frame, { x: 1, y: 0 }, { x: 0, y: 40 })
  expect(pulled).toMatchObject({ sizeUnits: 200, heightUnits: 160, xPercent: 0, yPercent: 0.0185 })
})

test('dragging a corner keeps the proportions, and letters stay within their limits', () => {
  const square = element({ type: 'square', anchor: 'top-left', sizeUnits: 100, heightUnits: 50 })
  const box = elementBox(square, elementSize(square, frame), frame)
  expect(scaleElement(square, box, frame, { x: 100, y: 0 }, { x: 200, y: 0 })).toEqual({
    sizeUnits: 200,
    heightUnits: 100,
  })
  const title = text({ anchor: 'top-left' })
  const titleBox = elementBox(title, elementSize(title, frame), frame)
  // The distance grows ninefold, which would give 900, but the size of letters stops at 400.
  expect(scaleElement(title, titleBox, frame, { x: 100, y: 0 }, { x: 900, y: 0 })).toEqual({ 'text.sizeUnits': 400 })
})

test.each([
  [190, true, -165],
  [540, false, 180],
  [-190.04, false, 170],
])('%i degrees', (degrees, inSteps, shown) => {
  expect(wrapDegrees(degrees, inSteps)).toBe(shown)
})

const camera = { xPercent: 0.2, yPercent: 0.2, widthPercent: 0.3, heightPercent: 0.25 }
const still = { x: 0, y: 0 }
test('boxes snap to the frame and keep their least size, and only the clip may reach beyond it', () => {
  // The left side arrives at 0.012, within the snapping distance of 0.015, so it goes to 0.
  const moved = dragBox(camera, undefined, { x: -0.188, y: 0 }, { least: 0.05 })
  expect([moved.xPercent, boxGuides(moved, undefined)]).toEqual([0, { x: 0 }])
  // The lower side stays at 0.45, so the upper one can go no further than 0.4.
  expect(dragBox(camera, { x: 0, y: -1 }, { x: 0, y: 0.9 }, { least: 0.05 })).toMatchObject({
    yPercent: 0.4,
    heightPercent: 0.05,
  })
  expect(dragBox(camera, { x: 1, y: 0 }, { x: 9, y: 0 }, { least: 0.1, overflow: 3 })).toMatchObject({
    xPercent: 0.2,
    widthPercent: 3,
  })
  // A box that must stay inside stops at 1 - 0.3 = 0.7.
  expect(dragBox(camera, undefined, { x: 9, y: 0 }, { least: 0.05 }).xPercent).toBe(0.7)
  expect(dragBox(camera, undefined, still, { least: 0.05 })).toEqual(camera)
})

test.each([
  ['in the middle', 200, 0, true],
  ['at the top', 0, 0, false],
  ['at the top, upside down', 0, 180, true],
  ['at the bottom, upside down', 360, 180, false],
])('the handle for rotating an element %s', (_, top, rotationDeg, isSeen) => {
  // At the top, the handle is 48 pixels above the middle at 20, so at -28, beyond the margin of
  // 12. Upside down it is at 68. At the bottom it is at 380 + 48 = 428, past 412.
  const box = { left: 0, top, width: 100, height: 40, rotationDeg }
  expect(isTurnHandleSeen(box, { width: 640, height: 400 })).toBe(isSeen)
})
