/*
 * Estimates the size of elements, places them on the canvas and turns pointer movement into new
 * positions, sizes and rotations. Stored positions are offsets from an anchor, as shares of the
 * frame, and sizes are in units that `unitSize` converts to pixels. A size from `elementSize`, or
 * a measured one, goes into `elementBox`, and its box is the starting point for stretching,
 * scaling and rotating. Results are rounded and kept within limits before they are returned. The
 * functions keep no state, so the caller supplies the box and the points of a drag.
 */
import { clamp } from '../../../../shared/clamp.ts'
import { anchorPoint, iconSizeUnits } from '../../../../shared/style-packs/drawing/geometry.ts'
import { unitSize } from '../../../../shared/style-packs/drawing/scene.ts'
import { type PackElement, TEXT_SIZE_MAX } from '../../../../shared/style-packs/pack.ts'
import type { FrameSize } from '../../../../shared/style-packs/timing.ts'

/** Calculates where elements are on the canvas, in its pixels, and how dragging changes them. */

export interface ElementBox extends FrameSize {
  left: number
  top: number
  rotationDeg: number
}

export interface Point {
  x: number
  y: number
}

/** The lines with which the element is aligned, as shares of the frame. */
export type Guides = Partial<Point>

/** -1 is the left or upper side, 1 the right or lower one, 0 neither. */
export interface Handle {
  x: -1 | 0 | 1
  y: -1 | 0 | 1
}

const UNITS_MAX = 1080
const SNAP_LINES = [0.05, 0.5, 0.95]
/**
 * Measured in canvas pixels and not as a share, so snapping takes the same pointer distance at any
 * canvas size.
 */
const SNAP_PX = 6
/** The average width and height of letters, in relation to their font size. */
const LETTER = 0.55
const CAPITAL_SPACING = 0.02
const LINE = 1.15

const fourDecimals = (value: number) => Math.round(value * 10_000) / 10_000
/**
 * Positions are offsets from the anchor, so they can be negative; 1 is the whole width or height
 * of the frame.
 */
const position = (value: number) => fourDecimals(clamp(value, -1, 1))
const wholeUnits = (value: number, most = UNITS_MAX) => clamp(Math.round(value), 1, most)

/**
 * An estimate that is used until the element has been drawn and can be measured. `imageAspect` is a picture's height
 * divided by its width.
 */
export function elementSize(element: PackElement, frame: FrameSize, imageAspect = 1): FrameSize {
  const unit = unitSize(frame)
  switch (element.type) {
    case 'text':
      return textSize(element, frame)
    case 'icon-text': {
      const font = element.text.sizeUnits * unit
      const icon = iconSizeUnits(element) * unit
      // Empty content counts as one letter, so the element keeps some width to be pressed.
      const letters = Math.max(1, element.text.content.length) * font * LETTER
      return { width: icon + 0.3 * font + letters, height: Math.max(icon, font * LINE) }
    }
    case 'icon-badge-text':
      return { width: 3 * element.sizeUnits * unit, height: element.sizeUnits * unit }
    case 'image':
      return { width: element.sizeUnits * unit, height: element.sizeUnits * unit * imageAspect }
    case 'square':
      return { width: element.sizeUnits * unit, height: (element.heightUnits ?? element.sizeUnits) * unit }
    default:
      return { width: element.sizeUnits * unit, height: element.sizeUnits * unit }
  }
}

/**
 * Estimates wrapping by dividing each line's width by the greatest width. At one pixel per unit,
 * 20 letters of size 100 are 1100 pixels wide; with a limit of 960 that makes 2 rows, so the
 * result is 960 by 230.
 */
function textSize({ text, maxWidthPercent }: Extract<PackElement, { type: 'text' }>, frame: FrameSize): FrameSize {
  const font = text.sizeUnits * unitSize(frame)
  const letter = font * (LETTER + (text.uppercase ? CAPITAL_SPACING : 0))
  const most = maxWidthPercent * frame.width
  // Also catches NaN, and prevents a division by zero when rows are counted.
  if (!(most > 0)) return { width: 0, height: 0 }
  const widths = text.content.split('\n').map((line) => Math.max(1, line.length) * letter)
  const rows = widths.reduce((sum, width) => sum + Math.max(1, Math.ceil(width / most)), 0)
  return { width: Math.min(most, Math.max(...widths)), height: rows * font * LINE }
}

type Placed = Pick<PackElement, 'anchor' | 'xPercent' | 'yPercent' | 'rotationDeg'>

function anchorOf({ anchor, xPercent, yPercent }: Placed, frame: FrameSize): Point {
  const { x, y } = anchorPoint(anchor)
  return { x: (x + xPercent) * frame.width, y: (y + yPercent) * frame.height }
}

/**
 * The anchor is the same relative point in the frame and in the element. With an anchor share of
 * 0.5, no offset, a frame 1920 wide and an element 160 wide, `left` is 960 - 80 = 880. The box is
 * the one before rotation.
 */
export function elementBox(element: Placed, { width, height }: FrameSize, frame: FrameSize): ElementBox {
  const anchor = anchorPoint(element.anchor)
  const { x, y } = anchorOf(element, frame)
  return { left: x - anchor.x * width, top: y - anchor.y * height, width, height, rotationDeg: element.rotationDeg }
}

/** The distance from a side or the middle of a box to the nearest line; undefined if none is near. */
function snap(start: number, size: number, framePx: number) {
  let best: { shift: number; line: number; px: number } | undefined
  for (const edge of [start, start + size / 2, start + size])
    for (const line of SNAP_LINES) {
      const px = Math.abs(line - edge) * framePx
      // Both comparisons are strict: exactly 6 pixels away does not snap, and of two equally near
      // lines the first one found stays.
      if (px < SNAP_PX && px < (best?.px ?? Infinity)) best = { shift: line - edge, line, px }
    }
  return best
}

export function moveElement(
  element: Placed,
  box: FrameSize,
  frame: FrameSize,
  travel: Point,
  snaps: boolean,
): { xPercent: number; yPercent: number; guides: Guides } {
  const anchor = anchorPoint(element.anchor)
  const along = (at: number, share: number, size: number, framePx: number) => {
    // The first argument is the element's left or upper edge as a share of the frame: the anchor's
    // place minus the part of the element before it.
    const found = snaps ? snap(share + at - (share * size) / framePx, size / framePx, framePx) : undefined
    return { at: position(at + (found?.shift ?? 0)), line: found?.line }
  }
  const x = along(element.xPercent + travel.x / frame.width, anchor.x, box.width, frame.width)
  const y = along(element.yPercent + travel.y / frame.height, anchor.y, box.height, frame.height)
  return {
    xPercent: x.at,
    yPercent: y.at,
    guides: { ...(x.line !== undefined && { x: x.line }), ...(y.line !== undefined && { y: y.line }) },
  }
}

/** Rotates a point around the origin. */
function turned({ x, y }: Point, degrees: number): Point {
  const [cos, sin] = [Math.cos((degrees * Math.PI) / 180), Math.sin((degrees * Math.PI) / 180)]
  return { x: x * cos - y * sin, y: x * sin + y * cos }
}

/** Moves a side of the element, while the opposite side stays in place. */
export function stretchElement(element: Placed, box: ElementBox, frame: FrameSize, handle: Handle, travel: Point) {
  const unit = unitSize(frame)
  // Turns the movement back by the element's rotation, so that it is measured along the element's
  // own sides.
  const own = turned(travel, -box.rotationDeg)
  const width = clamp(box.width + handle.x * own.x, unit, UNITS_MAX * unit)
  const height = clamp(box.height + handle.y * own.y, unit, UNITS_MAX * unit)
  // The middle moves by half the growth, which keeps the opposite side in place. It uses the
  // limited size, so the element stops moving once a limit is reached.
  const growth = { x: (handle.x * (width - box.width)) / 2, y: (handle.y * (height - box.height)) / 2 }
  const shift = turned(growth, box.rotationDeg)
  const anchor = anchorPoint(element.anchor)
  // The anchor's place in the new box before rotation, because `elementBox` also places elements
  // by that box.
  const at = {
    x: box.left + box.width / 2 + shift.x + (anchor.x - 0.5) * width,
    y: box.top + box.height / 2 + shift.y + (anchor.y - 0.5) * height,
  }
  return {
    sizeUnits: wholeUnits(width / unit),
    heightUnits: wholeUnits(height / unit),
    xPercent: position(at.x / frame.width - anchor.x),
    yPercent: position(at.y / frame.height - anchor.y),
  }
}

/** The new sizes, by field, of an element whose corner was dragged towards or away from its anchor. */
export function scaleElement(
  element: PackElement,
  box: ElementBox,
  frame: FrameSize,
  from: Point,
  to: Point,
): Readonly<Record<string, number>> {
  const centre = { x: box.left + box.width / 2, y: box.top + box.height / 2 }
  const anchor = anchorOf(element, frame)
  const distance = (point: Point) => {
    // Undoes the rotation around the middle, so both distances are measured as if the element were
    // upright.
    const own = turned({ x: point.x - centre.x, y: point.y - centre.y }, -box.rotationDeg)
    return Math.hypot(centre.x + own.x - anchor.x, centre.y + own.y - anchor.y)
  }
  const start = distance(from)
  // A drag that begins less than a pixel from the anchor would give a huge factor or divide by
  // zero, so the size is kept.
  const factor = start < 1 ? 1 : distance(to) / start
  // Elements without a size of their own are scaled through their letters; the key is the path of
  // that field.
  if (!('sizeUnits' in element)) return { 'text.sizeUnits': wholeUnits(element.text.sizeUnits * factor, TEXT_SIZE_MAX) }
  const sizeUnits = wholeUnits(element.sizeUnits * factor)
  if (element.type !== 'square' || element.heightUnits === undefined) return { sizeUnits }
  // Uses the size after rounding and limiting, so the height follows what was really applied: 100
  // by 50 with a size of 200 gives 50 * 200 / 100 = 100.
  return { sizeUnits, heightUnits: wholeUnits((element.heightUnits * sizeUnits) / element.sizeUnits) }
}

const ROTATION_STEP_DEG = 15

/** The element's new rotation, from the pointer's movement around its middle. */
export function rotateElement(box: ElementBox, from: Point, to: Point, inSteps: boolean): number {
  const direction = (point: Point) =>
    (Math.atan2(point.y - box.top - box.height / 2, point.x - box.left - box.width / 2) * 180) / Math.PI
  // Adds the difference between two directions, so the element does not jump towards the pointer
  // when the drag begins.
  return wrapDegrees(box.rotationDeg + direction(to) - direction(from), inSteps)
}

/**
 * Brings an angle into -180 to 180, rounded to tenths. In steps, 190 is first rounded to 195 and
 * then becomes -165.
 */
export function wrapDegrees(degrees: number, inSteps = false): number {
  const wanted = inSteps ? Math.round(degrees / ROTATION_STEP_DEG) * ROTATION_STEP_DEG : degrees
  // The remainder of a negative number is negative in JavaScript, hence the added turn and the
  // second remainder.
  const wrapped = ((((wanted + 180) % 360) + 360) % 360) - 180
  // 180 and -180 are the same direction; a positive input keeps the positive sign, so 540 gives
  // 180.
  return Math.round((wrapped === -180 && wanted > 0 ? 180 : wrapped) * 10) / 10
}
