// Draws captions on the page as they will look in the video. Sizes follow the height of the picture.
import type { CSSProperties } from 'vue'
import {
  CAPTION_FRAME_HEIGHT,
  CAPTION_LINE_HEIGHT,
  captionBoxPadding,
  captionEffectStrengths,
} from '../../../shared/captions/caption-effects.ts'
import type { ResolvedCaptionStyle } from '../../../shared/captions/resolved-style.ts'
import { clamp } from '../../../shared/clamp.ts'

const rounded = (value: number, decimals: number) => Number(value.toFixed(decimals))
const px = (value: number) => `${rounded(value, 2)}px`

export function hexToRgba(color: string, opacity: number): string {
  const [, hex = 'ffffff'] = /^#?([0-9a-f]{6})$/i.exec(color) ?? []
  const parts = [0, 2, 4].map((at) => Number.parseInt(hex.slice(at, at + 2), 16))
  return `rgba(${parts.join(', ')}, ${clamp(opacity)})`
}

const AROUND = [
  [1, 0],
  [-1, 0],
  [0, 1],
  [0, -1],
  [Math.SQRT1_2, Math.SQRT1_2],
  [-Math.SQRT1_2, Math.SQRT1_2],
  [Math.SQRT1_2, -Math.SQRT1_2],
  [-Math.SQRT1_2, -Math.SQRT1_2],
] as const

/**
 * The `text-shadow` for a caption's effects. The outline is made of hard shadows in all directions. "none" without any
 * effect.
 */
export function captionTextShadow(style: ResolvedCaptionStyle, scale: number): string | undefined {
  const { outlineWidth, shadowOffset, glowWidth, glowOpacity } = captionEffectStrengths(style)
  const [outline, shadow, glow] = [outlineWidth * scale, shadowOffset * scale, glowWidth * scale]
  const hard = (x: number, y: number, color: string) => `${px(x)} ${px(y)} 0 ${color}`
  const edges = outline > 0 ? AROUND.map(([x, y]) => [x * outline, y * outline] as const) : []
  const glowColor = hexToRgba(style.color, glowOpacity)
  const shadows = [
    ...edges.map(([x, y]) => hard(x, y, style.outlineColor)),
    ...(shadow > 0 ? [[0, 0] as const, ...edges].map(([x, y]) => hard(x + shadow, y + shadow, '#000000')) : []),
    ...(glow > 0 ? [`0 0 ${px(glow)} ${glowColor}`, `0 0 ${px(2 * glow)} ${glowColor}`] : []),
  ]
  return shadows.join(', ') || undefined
}

export const captionFontFamily = ({ fontFamily }: Pick<ResolvedCaptionStyle, 'fontFamily'>) =>
  `${JSON.stringify(fontFamily)}, 'Uncut Sans', sans-serif`

export function captionTextStyle(style: ResolvedCaptionStyle, frameHeight: number): CSSProperties {
  const scale = frameHeight > 0 ? frameHeight / CAPTION_FRAME_HEIGHT : 1
  const textShadow = captionTextShadow(style, scale)
  const { horizontal, vertical } = captionBoxPadding(style)
  return {
    fontFamily: captionFontFamily(style),
    fontWeight: String(style.fontWeight),
    fontSize: px(style.fontSizePx * scale),
    lineHeight: String(CAPTION_LINE_HEIGHT),
    color: hexToRgba(style.color, style.colorOpacity),
    textAlign: style.align,
    textTransform: style.uppercase ? 'uppercase' : 'none',
    fontStyle: style.italic ? 'italic' : 'normal',
    fontSynthesis: 'weight style', // few of the fonts have italics, and the media tool slants them too
    overflowWrap: 'normal', // a word that is too long stays whole
    wordBreak: 'keep-all', // lines break at spaces and where `markLineBreaks` says
    whiteSpace: 'pre-line',
    unicodeBidi: 'plaintext', // Arabic and Hebrew begin at the right
    textRendering: 'geometricPrecision', // no letter is moved to a whole pixel: lines are as wide at every size
    boxSizing: 'border-box',
    flexShrink: 0,
    minWidth: 'min-content',
    maxWidth: '100%',
    margin: 0,
    ...(textShadow && { textShadow }),
    ...(style.look.includes('box') && {
      background: hexToRgba(style.backgroundColor, captionEffectStrengths(style).boxOpacity),
      padding: `${px(vertical * scale)} ${px(horizontal * scale)}`,
    }),
  }
}

/** Where the caption's box hangs in the frame, and by which of its edges. */
export function captionPlacement(style: ResolvedCaptionStyle) {
  const side = ((1 - style.boxWidthPercent) / 2) * 100
  const margin = style.marginVerticalPercent * 100
  const left = { left: side, center: 50, right: 100 - side }[style.align]
  const top = { top: margin, middle: 50, bottom: 100 - margin }[style.position]
  const x = { left: '0', center: '-50%', right: '-100%' }[style.align]
  const y = { top: '0', middle: '-50%', bottom: '-100%' }[style.position]
  return {
    leftPercent: left + style.offsetXPercent * 100,
    topPercent: top + style.offsetYPercent * 100,
    translate: `translate(${x}, ${y})`,
  }
}

/** The style of the box around a caption. `aspect` is the picture's width divided by its height. */
export function captionBoxStyle(style: ResolvedCaptionStyle, aspect: number, scale = 1): CSSProperties {
  const { leftPercent, topPercent, translate } = captionPlacement(style)
  return {
    position: 'absolute',
    display: 'flex',
    justifyContent: style.align,
    left: `${leftPercent}%`,
    top: `${topPercent}%`,
    // Always the usual frame's, so that lines break alike however large the picture is.
    width: `${style.boxWidthPercent * CAPTION_FRAME_HEIGHT * aspect}px`,
    transform: `scale(${scale}) ${translate}`,
    transformOrigin: '0 0',
  }
}

/** The offsets that bring the box to a point, given in fractions of the frame. */
export function captionOffsetsAt(style: ResolvedCaptionStyle, { x, y }: { x: number; y: number }) {
  const { leftPercent, topPercent } = captionPlacement({ ...style, offsetXPercent: 0, offsetYPercent: 0 })
  return {
    offsetXPercent: rounded(clamp(x - leftPercent / 100, -0.5, 0.5), 3),
    offsetYPercent: rounded(clamp(y - topPercent / 100, -0.5, 0.5), 3),
  }
}

/** The width with which the box's edge reaches a place across the frame. */
export function captionBoxWidthAt(style: ResolvedCaptionStyle, x: number): number {
  const reach = Math.abs(x - captionPlacement(style).leftPercent / 100)
  return rounded(clamp(style.align === 'center' ? 2 * reach : reach, 0.2, 1), 3)
}
