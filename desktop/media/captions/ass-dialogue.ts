import { captionBoxPadding } from '../../../shared/captions/caption-effects.ts'
import type { ResolvedCaptionStyle } from '../../../shared/captions/resolved-style.ts'
import type { Size } from '../composition/checks.ts'
import { decimal } from '../tool/arg-list.ts'
import { assTime } from './ass-text.ts'
import { animationTiming, type CaptionPiece } from './caption-pieces.ts'

/** A caption is drawn in layers, one above the other, each with a style of its own. */
export interface CaptionLayerStyle {
  name: string
  layer: number
  blur: number
  /** Given for a box: how far it reaches beyond the letters, and how transparent it is, in two hexadecimal digits. */
  box?: { horizontal: number; vertical: number; alpha: string } | undefined
}

/** How far the letters stay from the frame's edges; a box around them goes up to its own place. */
export function captionMargins(style: ResolvedCaptionStyle, { width, height }: Size): { side: number; edge: number } {
  const reach = style.look.includes('box') ? captionBoxPadding(style) : { horizontal: 0, vertical: 0 }
  return {
    side: Math.max(0, Math.round((width * (1 - style.boxWidthPercent)) / 2 + reach.horizontal)),
    edge: Math.max(0, Math.round(height * style.marginVerticalPercent + reach.vertical)),
  }
}

function captionAnchorPoint(style: ResolvedCaptionStyle, renderSize: Size): { x: number; y: number } {
  const { width, height } = renderSize
  const { side, edge } = captionMargins(style, renderSize)
  const x = { left: side, center: width / 2, right: width - side }[style.align]
  const y = { top: edge, middle: height / 2, bottom: height - edge }[style.position]
  return {
    x: Math.round(x + style.offsetXPercent * width),
    y: Math.round(y + style.offsetYPercent * height),
  }
}

/** The lines that draw a piece, one a layer. The text is escaped already; it may hold colours of its own. */
export function dialogueLines(
  style: ResolvedCaptionStyle,
  renderSize: Size,
  piece: CaptionPiece,
  text: string,
  layers: readonly CaptionLayerStyle[],
): string[] {
  const timing = animationTiming(style.animation, piece)
  const place = placeTag(style, renderSize, timing.in)
  const animation = animationTags(style.animation, timing)
  return layers.map(({ name, layer, blur, box }) => {
    const look = box
      ? boxTags(box, style.animation, timing, piece)
      : blur > 0
        ? String.raw`\blur${decimal(blur, 2)}`
        : ''
    const tags = `${place}${look}${animation}`
    const times = `${assTime(piece.start / 100)},${assTime(piece.end / 100)}`
    return `Dialogue: ${layer},${times},${name},,0,0,0,,${tags ? `{${tags}}` : ''}${text}`
  })
}

/** Boxes do not fade by themselves. */
function boxTags(
  { horizontal, vertical, alpha }: NonNullable<CaptionLayerStyle['box']>,
  animation: ResolvedCaptionStyle['animation'],
  timing: { in: number; out: number },
  { start, end }: CaptionPiece,
) {
  const size = String.raw`\xshad${decimal(horizontal, 2)}\yshad${decimal(vertical, 2)}`
  if (animation !== 'fade' && animation !== 'rise') return size
  const length = (end - start) * 10
  const comes = timing.in > 0 ? String.raw`\4a&HFF&\t(0,${timing.in},\4a&H${alpha}&)` : ''
  const goes = timing.out > 0 ? String.raw`\t(${length - timing.out},${length},\4a&HFF&)` : ''
  return size + comes + goes
}

function placeTag(style: ResolvedCaptionStyle, renderSize: Size, comesInMs: number) {
  const rises = style.animation === 'rise'
  if (!rises && style.offsetXPercent === 0 && style.offsetYPercent === 0) return ''
  const { x, y } = captionAnchorPoint(style, renderSize)
  if (!rises || comesInMs === 0) return String.raw`\pos(${x},${y})`
  return String.raw`\move(${x},${y + Math.round(style.fontSizePx / 2)},${x},${y},0,${comesInMs})`
}

function animationTags(animation: ResolvedCaptionStyle['animation'], timing: { in: number; out: number }) {
  if (animation === 'pop' && timing.in > 0) {
    const largest = Math.round(timing.in * 0.6)
    const grow = String.raw`\t(0,${largest},\fscx110\fscy110)\t(${largest},${timing.in},\fscx100\fscy100)`
    return String.raw`\fscx70\fscy70${grow}`
  }
  const fades = animation === 'fade' || animation === 'rise'
  return fades && timing.in + timing.out > 0 ? String.raw`\fad(${timing.in},${timing.out})` : ''
}
