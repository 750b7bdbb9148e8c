import { decimal } from '../tool/arg-list.ts'
import {
  colorsOf,
  CompositionError,
  evenFloor,
  evenPixels,
  offsetShare,
  placeBox,
  requirePath,
  share,
  shareUpTo,
  sizeShare,
  type Frame,
  type FrameBox,
  type Size,
} from './checks.ts'

export interface FacecamLayerBorder {
  /** "#RRGGBB". */
  color?: string | undefined
  thicknessPercent?: number | undefined
  radiusPercent?: number | undefined
  /** Path of a picture with a transparent middle. */
  image?: string | undefined
}

export interface FacecamPlace {
  corner?: string | undefined
  widthPercent?: number | undefined
  marginPercent?: number | undefined
  position?: { xPercent: number; yPercent: number } | undefined
  /** An exact place, before width and position. */
  box?: FrameBox | undefined
  crop?: FrameBox | undefined
  border?: FacecamLayerBorder | undefined
  /** Size of the camera's picture; a border needs it when the camera is placed by its width. */
  sourceSize?: Size | undefined
}

const DEFAULT_MARGIN = 0.02
const MAX_THICKNESS = 0.25
const MAX_RADIUS = 0.5

interface Picture {
  /** Scales the cropped camera to its size in the frame. */
  scale: string
  /** The overlay's x and y. */
  position: string
  /** Known when a border will be drawn around it. */
  size?: Size
}

/** Where the camera goes in the frame, and how large it is there. */
export function placeFacecam(place: FacecamPlace, frame: Frame): Picture {
  if (place.box) {
    const { x, y, width, height } = placeBox(place.box, frame, 'facecam.box')
    const scale = `scale=${width}:${height}:force_original_aspect_ratio=increase:${colorsOf(frame)},crop=${width}:${height}`
    return { scale, position: `x=${x}:y=${y}`, size: { width, height } }
  }
  const widthShare = sizeShare(place.widthPercent ?? Number.NaN, 'facecam.widthPercent')
  const width = evenPixels(frame.width * widthShare, 'facecam width')
  const position = place.position ? freePosition(place.position) : cornerPosition(place, width, frame)
  if (!hasBorder(place.border)) return { scale: `scale=${width}:-2:${colorsOf(frame)}`, position }
  const height = borderedHeight(place, width)
  return { scale: `scale=${width}:${height}:${colorsOf(frame)}`, position, size: { width, height } }
}

function freePosition({ xPercent, yPercent }: { xPercent: number; yPercent: number }) {
  const x = decimal(share(xPercent, 'facecam.position.x'), 4)
  const y = decimal(share(yPercent, 'facecam.position.y'), 4)
  return `x=(W-w)*${x}:y=(H-h)*${y}`
}

function cornerPosition({ corner, marginPercent = DEFAULT_MARGIN }: FacecamPlace, width: number, frame: Size) {
  const margin = Math.round(frame.width * offsetShare(marginPercent, 'facecam.marginPercent'))
  if (margin + width > frame.width)
    throw new CompositionError('facecam.marginPercent leaves no room for the facecam across the composed frame')
  if (margin >= frame.height)
    throw new CompositionError('facecam.marginPercent insets the facecam past the bottom of the composed frame')
  const [, down, across] = /^(top|bottom)-(left|right)$/.exec(corner ?? '') ?? []
  if (!down) throw new CompositionError(`unknown facecam corner: ${corner}`)
  return `x=${across === 'left' ? margin : `W-w-${margin}`}:y=${down === 'top' ? margin : `H-h-${margin}`}`
}

const hasBorder = (border?: FacecamLayerBorder) =>
  Boolean(border && ((border.color && border.thicknessPercent) || border.radiusPercent || border.image))

function borderedHeight({ sourceSize, crop }: FacecamPlace, width: number) {
  const isKnown = [sourceSize?.width, sourceSize?.height].every((side) => side && Number.isFinite(side) && side > 0)
  if (!sourceSize || !isKnown) throw new CompositionError('a bordered facecam placed by width needs facecam.sourceSize')
  const usedWidth = evenFloor(sourceSize.width * (crop?.widthPercent ?? 1))
  const usedHeight = evenFloor(sourceSize.height * (crop?.heightPercent ?? 1))
  if (usedWidth < 2 || usedHeight < 2) throw new CompositionError('facecam crop leaves no camera to draw')
  return evenPixels(Math.round((width * usedHeight) / (2 * usedWidth)) * 2, 'facecam height')
}

/** Cuts the used part out of the camera's picture; it stands before the scaling. */
export function facecamCrop(crop: FrameBox | undefined): string {
  if (!crop) return ''
  const width = sizeShare(crop.widthPercent, 'facecam.crop.widthPercent')
  const height = sizeShare(crop.heightPercent, 'facecam.crop.heightPercent')
  const x = offsetShare(crop.xPercent, 'facecam.crop.xPercent')
  const y = offsetShare(crop.yPercent, 'facecam.crop.yPercent')
  if (x + width > 1) throw new CompositionError('facecam.crop runs past the right edge of the camera frame')
  if (y + height > 1) throw new CompositionError('facecam.crop runs past the bottom edge of the camera frame')
  return `${cropFilter({ width, height, x, y })},`
}

/** A crop by shares of the picture, on even pixels. */
export const cropFilter = (part: Size & { x: number; y: number }) =>
  `crop=${[`iw*${part.width}`, `ih*${part.height}`, `iw*${part.x}`, `ih*${part.y}`]
    .map((pixels) => `trunc(${pixels}/2)*2`)
    .join(':')}`

interface BorderShape {
  /** "0xRRGGBB". */
  color?: string
  thickness: number
  radius: number
  image?: string
}

/** The border in pixels; nothing when there is none to be seen. */
export function borderShape(border: FacecamLayerBorder | undefined, { width, height }: Size): BorderShape | undefined {
  if (!border) return undefined
  const { color, thicknessPercent = 0, radiusPercent = 0, image } = border
  const side = Math.min(width, height)
  if (color !== undefined && !/^#[\da-f]{6}$/i.test(color))
    throw new CompositionError('facecam.border.color must be #RRGGBB')
  const thickness = Math.round(side * shareUpTo(thicknessPercent, MAX_THICKNESS, 'facecam.border.thicknessPercent'))
  const radius = Math.min(
    Math.round(side * shareUpTo(radiusPercent, MAX_RADIUS, 'facecam.border.radiusPercent')),
    Math.floor(side / 2),
  )
  if (image !== undefined) requirePath(image, 'facecam border image')
  const isDrawn = color !== undefined && thickness > 0
  if (!isDrawn && radius === 0 && image === undefined) return undefined
  return {
    thickness: isDrawn ? thickness : 0,
    radius,
    ...(isDrawn ? { color: `0x${color.slice(1).toUpperCase()}` } : {}),
    ...(image === undefined ? {} : { image }),
  }
}

/**
 * Draws the border onto the scaled camera. Gives the steps and the label of the last one; the prefix keeps the labels of
 * several cameras apart.
 */
export function drawBorder(shape: BorderShape, size: Frame, prefix: string, from: string, imageInput?: number) {
  const steps: string[] = []
  let label = from
  const onto = (picture: string, result: string) => {
    steps.push(`[${label}][${picture}]overlay=0:0[${result}]`)
    label = result
  }
  const still = (color: string) => `color=c=${color}:s=${size.width}x${size.height}:r=30,trim=end_frame=1`
  const inItsColors = `${colorsOf(size)},format=yuva420p`
  const mask = (alpha: string) => `${still('black')},format=gray,geq=lum=${alpha.replaceAll(',', String.raw`\,`)}`

  if (shape.color) {
    const innerRadius = Math.max(0, shape.radius - shape.thickness)
    const distance = distanceToInset(shape.thickness + innerRadius)
    const alpha = innerRadius >= 1 ? `255*clip(${distance}-${innerRadius}+0.5,0,1)` : `255*gt(${distance},0)`
    steps.push(`${still(shape.color)},format=rgb24,scale=${inItsColors}[${prefix}bc]`, `${mask(alpha)}[${prefix}bm]`)
    steps.push(`[${prefix}bc][${prefix}bm]alphamerge[${prefix}band]`)
    onto(`${prefix}band`, `${prefix}b`)
  }
  if (imageInput !== undefined) {
    steps.push(`[${imageInput}:v]scale=${size.width}:${size.height}:${inItsColors}[${prefix}img]`)
    onto(`${prefix}img`, `${prefix}i`)
  }
  if (shape.radius > 0) {
    const alpha = `255*clip(${shape.radius}+0.5-${distanceToInset(shape.radius)},0,1)`
    // Old versions of the filter pair frames one by one, so that the mask needs as many as the camera has.
    steps.push(`${mask(alpha)}[${prefix}m0]`, `[${label}]split=2[${prefix}c][${prefix}d]`)
    steps.push(
      `[${prefix}d][${prefix}m0]overlay=0:0,format=gray[${prefix}m]`,
      `[${prefix}c]format=yuva420p[${prefix}a]`,
    )
    steps.push(`[${prefix}a][${prefix}m]alphamerge[${prefix}r]`)
    label = `${prefix}r`
  }
  return { steps, label }
}

/** How far a pixel lies outside the rectangle that is smaller by so much on every side. */
const distanceToInset = (inset: number) =>
  `hypot(max(max(${inset}-X-0.5,X+0.5-W+${inset}),0),max(max(${inset}-Y-0.5,Y+0.5-H+${inset}),0))`
