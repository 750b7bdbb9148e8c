import { clamp } from '../../clamp.ts'
import type { Anchor, ElementType, PackElement } from '../pack.ts'

/** Turns the abstract sizes of elements into what is drawn. */

/** Shapes are drawn in a box of this width, and as high as their proportions ask. */
export const SHAPE_BOX = 100

interface Point {
  x: number
  y: number
}

/** The point of the frame, and of the element's own box, that an anchor names; 0 is left or top, 1 right or bottom. */
export const anchorPoint = (anchor: Anchor): Point => ({
  x: sideOf(anchor, /(^|-)left$/, /(^|-)right$/),
  y: sideOf(anchor, /^top/, /^bottom/),
})

function sideOf(anchor: Anchor, near: RegExp, far: RegExp) {
  if (near.test(anchor)) return 0
  return far.test(anchor) ? 1 : 0.5
}

/** Places an element's anchor on the frame, and shifts its box so that its own anchor lies there. */
export function placeAnchored(anchor: Anchor, xPercent: number, yPercent: number) {
  const { x, y } = anchorPoint(anchor)
  return {
    leftPercent: (x + xPercent) * 100,
    topPercent: (y + yPercent) * 100,
    translateXPercent: x * -100,
    translateYPercent: y * -100,
  }
}

const CENTRE = SHAPE_BOX / 2

/** Corners around the centre, clockwise from straight above it; they lie at the given distances in turn. */
const aroundCentre = (corners: number, ...radii: readonly number[]): Point[] =>
  Array.from({ length: corners }, (_, index) => {
    const angle = (index / corners) * 2 * Math.PI - Math.PI / 2
    const radius = radii[index % radii.length] ?? 0
    return { x: CENTRE + radius * Math.cos(angle), y: CENTRE + radius * Math.sin(angle) }
  })

/** Nothing for circles and squares. */
export function shapePoints(type: ElementType): Point[] | undefined {
  switch (type) {
    case 'pentagon':
      return aroundCentre(5, 46)
    case 'star':
      return aroundCentre(10, 48, 20)
    case 'triangle-acute':
      return [point(50, 6), point(94, 84), point(6, 84)]
    case 'triangle-obtuse':
      return [point(2, 68), point(98, 68), point(50, 24)]
    default:
      return undefined
  }
}

const point = (x: number, y: number): Point => ({ x, y })
const write = (...values: readonly number[]) => values.map((value) => value.toFixed(2)).join(',')

/** The outline as an SVG path. At roundness 1 each corner begins at the middle of its shorter edge. */
export function roundedPolygonPath(points: readonly Point[], roundness: number): string {
  const share = clamp(roundness)
  if (share === 0 || points.length < 3) return `M${points.map(({ x, y }) => write(x, y)).join(' L')} Z`
  const corners = points.map((vertex, index) =>
    roundedCorner(vertex, points.at(index - 1) ?? vertex, points[(index + 1) % points.length] ?? vertex, share),
  )
  const [first, ...others] = corners
  return `M${first?.end} ${[...others, first].map((corner) => corner?.path).join(' ')} Z`
}

function roundedCorner(vertex: Point, before: Point, after: Point, share: number) {
  const [a, b] = [before, after].map(({ x, y }) => point(x - vertex.x, y - vertex.y)) as [Point, Point]
  const [lengthA, lengthB] = [Math.hypot(a.x, a.y), Math.hypot(b.x, b.y)]
  const cut = (share * Math.min(lengthA, lengthB)) / 2
  const angle = Math.acos(clamp((a.x * b.x + a.y * b.y) / (lengthA * lengthB), -1, 1))
  const radius = cut * Math.tan(angle / 2)
  const turn = (vertex.x - before.x) * (after.y - vertex.y) - (vertex.y - before.y) * (after.x - vertex.x)
  const start = write(vertex.x + (a.x / lengthA) * cut, vertex.y + (a.y / lengthA) * cut)
  const end = write(vertex.x + (b.x / lengthB) * cut, vertex.y + (b.y / lengthB) * cut)
  return { end, path: `L${start} A${write(radius, radius)} 0 0 ${turn > 0 ? 1 : 0} ${end}` }
}

/** A roundness is a share of half the side; without one the radius counts. */
export const cornerRadiusPx = (roundness: number | undefined, radiusUnits: number, unitPx: number, sidePx: number) =>
  roundness === undefined ? radiusUnits * unitPx : (clamp(roundness) * sidePx) / 2

/** Keeps a stroke inside the shape's box. */
export const strokeInset = (strokeWidth: number) => Math.min(strokeWidth, SHAPE_BOX) / 2

/** A length in units of the frame, in those of the shape's box. */
export const unitsToBoxPercent = (lengthUnits: number, widthUnits: number) =>
  widthUnits > 0 ? (lengthUnits / widthUnits) * SHAPE_BOX : 0

/** The radius of a rectangle whose stroke lies inside a box of the given height. */
export function squareCornerRadius(
  roundness: number | undefined,
  radiusUnits: number,
  widthUnits: number,
  strokeWidth: number,
  boxHeight: number,
): number {
  const side = Math.max(0, Math.min(SHAPE_BOX, boxHeight) - strokeWidth)
  return Math.min(side / 2, cornerRadiusPx(roundness, unitsToBoxPercent(radiusUnits, widthUnits), 1, side))
}

export type IconElement = Extract<PackElement, { icon: string }>

export function iconSizeUnits(element: IconElement): number {
  if (element.type === 'icon-text') return element.iconSizeUnits ?? element.text.sizeUnits
  const { sizeUnits, iconSizeUnits: own } = element
  const usual = 'text' in element ? Math.min(element.text.sizeUnits, 0.52 * sizeUnits) : 0.58 * sizeUnits
  return Math.min(own ?? usual, sizeUnits)
}
