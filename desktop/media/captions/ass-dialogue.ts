import type { CaptionStyle } from '../../../shared/captions/caption-style.ts'
import type { Size } from '../composition/checks.ts'
import { decimal } from '../tool/arg-list.ts'
import { assTime } from './ass-text.ts'

/** What of a caption's style decides where it stands and how it comes. */
export type CaptionPlacement = Required<
  Pick<
    CaptionStyle,
    | 'align'
    | 'position'
    | 'marginVerticalPercent'
    | 'offsetXPercent'
    | 'offsetYPercent'
    | 'boxWidthPercent'
    | 'animation'
    | 'fontSizePx'
  >
>

/** A line of a caption for as long as it stands unchanged, in hundredths of a second. */
export interface CaptionPiece {
  start: number
  end: number
  /** The caption appears with it. */
  isFirst: boolean
  isLast: boolean
}

/** Looks are drawn one above the other, each with a style of its own. */
export interface CaptionLayerStyle {
  name: string
  layer: number
  blur: number
}

const ANIMATIONS = {
  none: { ms: 0, hasExit: false },
  pop: { ms: 160, hasExit: false },
  fade: { ms: 150, hasExit: true },
  rise: { ms: 200, hasExit: true },
} as const

export function captionAnchorPoint(style: CaptionPlacement, { width, height }: Size): { x: number; y: number } {
  const side = Math.max(0, Math.round((width * (1 - style.boxWidthPercent)) / 2))
  const edge = Math.max(0, Math.round(height * style.marginVerticalPercent))
  const x = { left: side, center: width / 2, right: width - side }[style.align]
  const y = { top: edge, middle: height / 2, bottom: height - edge }[style.position]
  return {
    x: Math.round(x + style.offsetXPercent * width),
    y: Math.round(y + style.offsetYPercent * height),
  }
}

/** How long a piece takes to come and to go, in milliseconds. */
export function animationTiming(
  animation: CaptionPlacement['animation'],
  { start, end, isFirst, isLast }: CaptionPiece,
): { in: number; out: number } {
  const { ms, hasExit } = ANIMATIONS[animation]
  const exits = hasExit && isLast
  const length = (end - start) * 10
  const duration = Math.min(ms, isFirst && exits ? Math.floor(length / 2) : length)
  return { in: isFirst ? duration : 0, out: exits ? duration : 0 }
}

/** The lines that draw a piece, one a layer. The text is escaped already; it may hold colours of its own. */
export function dialogueLines(
  style: CaptionPlacement,
  renderSize: Size,
  piece: CaptionPiece,
  text: string,
  layers: readonly CaptionLayerStyle[],
): string[] {
  const timing = animationTiming(style.animation, piece)
  const place = placeTag(style, renderSize, timing.in)
  const animation = animationTags(style.animation, timing)
  return layers.map(({ name, layer, blur }) => {
    const tags = `${place}${blur > 0 ? String.raw`\blur${decimal(blur, 2)}` : ''}${animation}`
    const times = `${assTime(piece.start / 100)},${assTime(piece.end / 100)}`
    return `Dialogue: ${layer},${times},${name},,0,0,0,,${tags ? `{${tags}}` : ''}${text}`
  })
}

function placeTag(style: CaptionPlacement, renderSize: Size, comesInMs: number) {
  const rises = style.animation === 'rise'
  if (!rises && style.offsetXPercent === 0 && style.offsetYPercent === 0) return ''
  const { x, y } = captionAnchorPoint(style, renderSize)
  if (!rises || comesInMs === 0) return String.raw`\pos(${x},${y})`
  return String.raw`\move(${x},${y + Math.round(style.fontSizePx / 2)},${x},${y},0,${comesInMs})`
}

function animationTags(animation: CaptionPlacement['animation'], timing: { in: number; out: number }) {
  if (animation === 'pop' && timing.in > 0) {
    const largest = Math.round(timing.in * 0.6)
    const grow = String.raw`\t(0,${largest},\fscx110\fscy110)\t(${largest},${timing.in},\fscx100\fscy100)`
    return String.raw`\fscx70\fscy70${grow}`
  }
  const fades = animation === 'fade' || animation === 'rise'
  return fades && timing.in + timing.out > 0 ? String.raw`\fad(${timing.in},${timing.out})` : ''
}
