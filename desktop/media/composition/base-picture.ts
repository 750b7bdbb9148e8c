import {
  CompositionError,
  EDGE_SLACK,
  evenFloor,
  evenPixels,
  finite,
  placeBox,
  sizeShareUpTo,
  type FrameBox,
  type Placement,
  type Size,
} from './checks.ts'

export interface BaseFit {
  /** "fill" crops the clip, "blur" puts it on a blurred copy of itself, anything else on black. */
  fit?: string | undefined
  /** Where the clip lies in the output; it may reach out of the frame. */
  clipBox?: FrameBox | undefined
}

const MAX_BOX_SHARE = 3
/** Blurring a small copy looks the same and takes a fraction of the time. */
const BACKDROP_SHRINK = 8

/** Nobody needs thinner bars around a clip. They would only come from sizes that were rounded. */
const MIN_BARS = 4

/**
 * Scales all pictures to the size of the first, because the crop is calculated only once. Some cameras and television
 * have pixels that aren't square.
 */
const FIRST_SIZE = 'scale=iw*sar:ih'

/** The steps that bring the clip itself to the output's size, ending in [base]. `timing` comes before all of them. */
export function basePicture(frame: Size, { fit, clipBox }: BaseFit, timing?: string): string[] {
  const input = timing ? `[0:v]${timing},` : '[0:v]'
  const { width, height } = frame
  if (clipBox) {
    const { chain, x, y } = isInside(clipBox) ? wholeClip(clipBox, frame) : visiblePart(clipBox, frame)
    if (fit !== 'blur') return [`${input}${chain},pad=${width}:${height}:${x}:${y}:black[base]`]
    return [`${input}split=2[backdrop0][clip0]`, backdrop(frame), `[clip0]${chain}[clip]`, overBackdrop('clip', x, y)]
  }
  if (fit === 'fill') return [`${input}${cover(frame)},setsar=1[base]`]
  if (fit !== 'blur')
    return [`${input}${contain(frame)},pad=${width}:${height}:(ow-iw)/2:(oh-ih)/2:eval=frame,setsar=1[base]`]
  return [
    `${input}split=2[backdrop0][fitted0]`,
    backdrop(frame),
    `[fitted0]${contain(frame)},setsar=1[fitted]`,
    overBackdrop('fitted', '(W-w)/2', '(H-h)/2'),
  ]
}

const upTo = (most: number, side: string) =>
  String.raw`if(gt(${side}\,${most - MIN_BARS})\,${most}\,2*round(${side}/2))`

/** In one step: once pictures change their size, older tools stand still at a second one. */
const contain = ({ width, height }: Size) =>
  `scale=${upTo(width, `${height}*dar`)}:${upTo(height, `${width}/dar`)}:eval=frame`

const cover = ({ width, height }: Size) =>
  `${FIRST_SIZE},scale=${width}:${height}:force_original_aspect_ratio=increase,crop=${width}:${height}`

const overBackdrop = (label: string, x: string | number, y: string | number) =>
  `[backdrop][${label}]overlay=x=${x}:y=${y}[base]`

function backdrop({ width, height }: Size) {
  const small = {
    width: Math.max(2, evenFloor(width / BACKDROP_SHRINK)),
    height: Math.max(2, evenFloor(height / BACKDROP_SHRINK)),
  }
  return `[backdrop0]${cover(small)},gblur=sigma=4,scale=${width}:${height},setsar=1[backdrop]`
}

const isInside = ({ xPercent, yPercent, widthPercent, heightPercent }: FrameBox) =>
  Math.min(xPercent, yPercent) >= 0 && Math.max(xPercent + widthPercent, yPercent + heightPercent) <= 1 + EDGE_SLACK

interface PlacedClip {
  chain: string
  x: number
  y: number
}

function wholeClip(box: FrameBox, frame: Size): PlacedClip {
  const { x, y, ...size } = placeBox(box, frame, 'clipBox')
  return { chain: `${cover(size)},setsar=1`, x, y }
}

const even = (expression: string) => `trunc((${expression})/2)*2`

/** Cuts what can be seen out of the clip before it is enlarged. */
function visiblePart(box: FrameBox, frame: Size): PlacedClip {
  finite(box.xPercent, 'clipBox.xPercent')
  finite(box.yPercent, 'clipBox.yPercent')
  const width = evenPixels(
    frame.width * sizeShareUpTo(box.widthPercent, MAX_BOX_SHARE, 'clipBox.widthPercent'),
    'clipBox.widthPercent',
  )
  const height = evenPixels(
    frame.height * sizeShareUpTo(box.heightPercent, MAX_BOX_SHARE, 'clipBox.heightPercent'),
    'clipBox.heightPercent',
  )
  const across = visibleStretch(Math.round(frame.width * box.xPercent), width, frame.width)
  const down = visibleStretch(Math.round(frame.height * box.yPercent), height, frame.height)
  const part: Placement = { width: across.length, height: down.length, x: across.cutFrom, y: down.cutFrom }

  const scale = String.raw`max(${width}/iw\,${height}/ih)`
  const crop = [
    even(`${part.width}/${scale}`),
    even(`${part.height}/${scale}`),
    even(`iw/2-${width}/(2*${scale})+${part.x}/${scale}`),
    even(`ih/2-${height}/(2*${scale})+${part.y}/${scale}`),
  ]
  const chain = `${FIRST_SIZE},crop=${crop.join(':')},scale=${part.width}:${part.height},setsar=1`
  return { chain, x: across.placedAt, y: down.placedAt }
}

function visibleStretch(start: number, size: number, frameSize: number) {
  const length = evenFloor(Math.min(frameSize, start + size) - Math.max(0, start))
  if (length < 2) throw new CompositionError('clipBox is not on the frame')
  const placedAt = start + size >= frameSize ? frameSize - length : Math.max(0, start)
  return { length, placedAt, cutFrom: placedAt - start }
}
