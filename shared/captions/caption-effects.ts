import type { CaptionEffect } from './caption-style.ts'
import type { ResolvedCaptionStyle } from './resolved-style.ts'

/** Sizes of caption styles count on a frame of this height. */
export const CAPTION_FRAME_HEIGHT = 1080
/** The height of a line, in sizes of its font. */
export const CAPTION_LINE_HEIGHT = 1.2
const MIN_BOX_PADDING_PX = 8

/** How strongly each effect of a style is drawn; 0 when it is not part of the look. */
export function captionEffectStrengths(style: ResolvedCaptionStyle) {
  const { look, lookIntensity, outlineWidthPx, shadowPx, backgroundOpacity, colorOpacity } = style
  const when = (effect: CaptionEffect, strength: number) => (look.includes(effect) ? strength : 0)
  return {
    outlineWidth: when('outline', outlineWidthPx * lookIntensity),
    shadowOffset: when('shadow', shadowPx * lookIntensity),
    boxOpacity: when('box', backgroundOpacity * lookIntensity),
    boxPadding: when('box', outlineWidthPx),
    // Beside an outline it must reach further to be seen.
    glowWidth: when('glow', outlineWidthPx * lookIntensity * (look.includes('outline') ? 2 : 1)),
    glowOpacity: when('glow', colorOpacity * lookIntensity),
  }
}

/** How far the caption reaches beyond its letters. */
export function captionBoxPadding(style: ResolvedCaptionStyle): { horizontal: number; vertical: number } {
  const { outlineWidth, glowWidth, boxPadding } = captionEffectStrengths(style)
  const effects = Math.max(outlineWidth, 2 * glowWidth)
  if (!style.look.includes('box')) return { horizontal: effects, vertical: effects }
  const padding = Math.max(boxPadding, MIN_BOX_PADDING_PX)
  return { horizontal: Math.max(padding, effects), vertical: Math.max(padding / 2, effects) }
}
