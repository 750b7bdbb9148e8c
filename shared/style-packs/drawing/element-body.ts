/*
 * Builds the HTML or SVG of one element as a string, from the element and a `DrawnWith` alone, so
 * equal input gives equal markup. `elementBody` picks a drawing function by type: texts go through
 * `textBox`, icons through `iconOf`, and a badge puts both into one box. Sizes arrive in units and
 * are multiplied by `unitPx`. Shapes instead draw inside an SVG box of fixed width, which is then
 * stretched to its size in pixels. Position and movement are added by the caller, around this
 * markup.
 */
import { escapeMarkup } from '../../escape-markup.ts'
import { ICON_STROKE_WIDTHS, ICON_VIEW_BOX, STYLE_PACK_ICON_PATHS } from '../icons.js'
import type { PackElement, PackText } from '../pack.ts'
import { fontFamilyStack } from './fonts.ts'
import {
  cornerRadiusPx,
  type IconElement,
  iconSizeUnits,
  roundedPolygonPath,
  SHAPE_BOX,
  shapePoints,
  squareCornerRadius,
  strokeInset,
  unitsToBoxPercent,
} from './geometry.ts'
import { px, styleText, tag } from './markup.ts'

/** What an element looks like, apart from where it stands. Editor, previews and finished videos all draw this. */

export interface DrawnWith {
  /** One unit of the template in pixels. */
  unitPx: number
  /** Of the whole frame, in pixels. */
  frameWidth: number
  /** Addresses of pictures by their id. */
  assets: Readonly<Record<string, string>>
}

const DEFAULT_ICON_WEIGHT = 600
/**
 * Shared by texts and by the icon of an `icon-text`, so that both cast a shadow of the same
 * colour.
 */
const TEXT_SHADOW = 'rgba(0, 0, 0, 0.45)'

/**
 * Badges have a fill, too. Ruling out `icon` leaves only the plain shapes.
 */
type ShapeElement = Extract<PackElement, { fill: string }> & { icon?: never }
type BadgeElement = Extract<PackElement, { type: 'icon-badge' | 'icon-badge-text' }>
type ImageElement = Extract<PackElement, { type: 'image' }>

export function elementBody(element: PackElement, context: DrawnWith): string {
  const { unitPx, frameWidth } = context
  switch (element.type) {
    case 'text':
      return textBox(element.text, unitPx, {
        'text-align': 'center',
        'max-width': px(element.maxWidthPercent * frameWidth),
      })
    case 'icon-text': {
      // The gap grows with the text: 40 units at 2 pixels each give 0.3 × 40 × 2 = 24px.
      const row = { display: 'flex', 'align-items': 'center', gap: px(0.3 * element.text.sizeUnits * unitPx) }
      // A `drop-shadow` filter follows the strokes of the icon, where a box shadow would follow
      // its square.
      const shadow = `drop-shadow(0 ${px(2 * unitPx)} ${px(6 * unitPx)} ${TEXT_SHADOW})`
      return tag('div', { style: styleText(row) }, iconOf(element, unitPx, shadow) + singleLine(element.text, unitPx))
    }
    case 'icon-badge':
    case 'icon-badge-text':
      return badge(element, unitPx)
    case 'image':
      return image(element, context)
    default:
      return shape(element, unitPx)
  }
}

/**
 * `own` is spread last, so a caller can replace any default here, as `singleLine` does with
 * `white-space`.
 */
function textBox({ font, sizeUnits, weight, color, uppercase, content }: PackText, unitPx: number, own: object) {
  const size = sizeUnits * unitPx
  const style = {
    margin: 0,
    'font-family': fontFamilyStack(font),
    'font-size': px(size),
    'font-weight': weight,
    'line-height': 1.15,
    'letter-spacing': uppercase ? px(0.02 * size) : 0,
    'text-transform': uppercase ? 'uppercase' : 'none',
    color,
    'text-shadow': `0 ${px(2 * unitPx)} ${px(12 * unitPx)} ${TEXT_SHADOW}`,
    'white-space': 'pre-wrap',
    // Set explicitly, because styles of the surrounding page don't apply in the finished video.
    'overflow-wrap': 'break-word',
    'font-synthesis': 'weight',
    ...own,
  }
  // `tag` takes its content as finished markup, so the text has to be escaped before it is handed
  // over.
  return tag('div', { lang: '', style: styleText(style) }, escapeMarkup(content))
}

/**
 * The text does not wrap when space runs out, but line breaks within its content still show,
 * because `pre` keeps them.
 */
const singleLine = (text: PackText, unitPx: number) => textBox(text, unitPx, { 'white-space': 'pre' })

function iconOf(element: IconElement, unitPx: number, shadow?: string) {
  const size = px(iconSizeUnits(element) * unitPx)
  // An icon without known paths leaves an empty drawing of the usual size, so what stands beside
  // it does not move.
  const paths = STYLE_PACK_ICON_PATHS[element.icon] ?? []
  return tag(
    'svg',
    {
      viewBox: `0 0 ${ICON_VIEW_BOX} ${ICON_VIEW_BOX}`,
      fill: 'none',
      stroke: element.iconColor,
      'stroke-width': ICON_STROKE_WIDTHS[element.iconWeight ?? DEFAULT_ICON_WEIGHT],
      'stroke-linecap': 'round',
      'stroke-linejoin': 'round',
      style: styleText({ display: 'block', width: size, height: size, 'flex-shrink': 0, filter: shadow }),
    },
    paths.map((d) => tag('path', { d })).join(''),
  )
}

/**
 * Undefined without a stroke, and `styleText` then leaves the property out.
 */
const border = ({ stroke }: Pick<BadgeElement | ImageElement, 'stroke'>, unitPx: number) =>
  stroke && `${px(stroke.widthUnits * unitPx)} solid ${stroke.color}`

/**
 * The side that a roundness refers to is `sizeUnits`: the height of a badge, but the width of an
 * image, whose height is not known here. A badge of 80 units at 2 pixels with roundness 1 gets a
 * radius of 80px, half its side.
 */
const cornerOf = ({ roundness, cornerRadiusUnits, sizeUnits }: BadgeElement | ImageElement, unitPx: number) =>
  px(cornerRadiusPx(roundness, cornerRadiusUnits, unitPx, sizeUnits * unitPx))

/**
 * Without text the badge is a square. With text only its height is fixed and its width follows the
 * content: at a height of 100px it has 34px of padding on each side and a gap of 22px.
 * `border-box` keeps the border within that height.
 */
function badge(element: BadgeElement, unitPx: number) {
  const height = element.sizeUnits * unitPx
  const hasText = element.type === 'icon-badge-text'
  const style = {
    display: 'flex',
    'align-items': 'center',
    'justify-content': hasText ? 'flex-start' : 'center',
    'box-sizing': 'border-box',
    height: px(height),
    width: hasText ? undefined : px(height),
    padding: hasText ? `0 ${px(0.34 * height)}` : undefined,
    gap: hasText ? px(0.22 * height) : undefined,
    background: element.fill,
    'border-radius': cornerOf(element, unitPx),
    border: border(element, unitPx),
    'box-shadow': `0 ${px(4 * unitPx)} ${px(18 * unitPx)} rgba(0, 0, 0, 0.35)`,
  }
  const text = hasText ? singleLine(element.text, unitPx) : ''
  return tag('div', { style: styleText(style) }, iconOf(element, unitPx) + text)
}

function image(element: ImageElement, { unitPx, assets }: DrawnWith) {
  const style = {
    display: 'block',
    'box-sizing': 'border-box',
    width: px(element.sizeUnits * unitPx),
    height: 'auto',
    'border-radius': cornerOf(element, unitPx),
    border: border(element, unitPx),
  }
  // The address goes into a quoted attribute by hand, so it must be escaped here. An unknown id
  // gives an image without an address.
  const source = escapeMarkup(assets[element.assetId] ?? '')
  // Not built with `tag`, which writes a closing tag that `img` must not have.
  return `<img alt="" draggable="false" src="${source}" style="${styleText(style)}">`
}

function shape(element: ShapeElement, unitPx: number) {
  const { sizeUnits, stroke, fill } = element
  const isSquare = element.type === 'square'
  // Only squares can have a height of their own; other shapes are as high as they are wide.
  const heightUnits = (isSquare ? element.heightUnits : undefined) ?? sizeUnits
  const boxHeight = unitsToBoxPercent(heightUnits, sizeUnits)
  // A stroke wider than half the shorter side would leave the rectangle a negative size. At 200 by
  // 50 units the box is 100 by 25, so a stroke of 30 units, 15 in the box, is cut to 12.5.
  const widest = isSquare ? Math.min(SHAPE_BOX, boxHeight) / 2 : SHAPE_BOX
  const strokeWidth = stroke ? Math.min(unitsToBoxPercent(stroke.widthUnits, sizeUnits), widest) : 0
  const paint = {
    fill,
    ...(stroke && strokeWidth > 0 && { stroke: stroke.color, 'stroke-width': strokeWidth, 'stroke-linejoin': 'round' }),
  }
  return tag(
    'svg',
    {
      viewBox: `0 0 ${SHAPE_BOX} ${boxHeight}`,
      style: styleText({
        display: 'block',
        overflow: 'visible',
        width: px(sizeUnits * unitPx),
        height: px(heightUnits * unitPx),
      }),
    },
    outline(element, strokeWidth, boxHeight, paint),
  )
}

/**
 * SVG centres a stroke on the outline, so circles and squares are drawn smaller by half of it: a
 * stroke of 10 gives a circle the radius 45, and its outer edge still touches the box at 50.
 * Polygons keep their points, and the visible overflow shows any stroke that reaches beyond the
 * box.
 */
function outline(element: ShapeElement, strokeWidth: number, boxHeight: number, paint: object) {
  const inset = strokeInset(strokeWidth)
  if (element.type === 'circle')
    return tag('circle', { cx: SHAPE_BOX / 2, cy: SHAPE_BOX / 2, r: SHAPE_BOX / 2 - inset, ...paint })
  if (element.type === 'square') {
    const { roundness, cornerRadiusUnits, sizeUnits } = element
    return tag('rect', {
      x: inset,
      y: inset,
      width: SHAPE_BOX - strokeWidth,
      height: boxHeight - strokeWidth,
      rx: squareCornerRadius(roundness, cornerRadiusUnits, sizeUnits, strokeWidth, boxHeight),
      ...paint,
    })
  }
  // Shapes that have no roundness keep sharp corners.
  const roundness = 'roundness' in element ? (element.roundness ?? 0) : 0
  return tag('path', { d: roundedPolygonPath(shapePoints(element.type) ?? [], roundness), ...paint })
}
