import {
  CAPTION_FRAME_HEIGHT,
  CAPTION_LINE_HEIGHT,
  captionBoxPadding,
} from '../../../shared/captions/caption-effects.ts'
import type { ResolvedCaptionStyle } from '../../../shared/captions/resolved-style.ts'
import { clamp } from '../../../shared/clamp.ts'
import { captionPlacement } from '../../domain/captions/caption-preview.ts'
import { MAX_LINES } from './cues/reflow-cues.ts'

export const SAFE_RATIOS = ['full', '9:16', '1:1', '16:9'] as const
export type SafeRatio = (typeof SAFE_RATIOS)[number]

/** As fractions of the picture. */
export interface Area {
  left: number
  top: number
  width: number
  height: number
}

const SHAPES: Record<Exclude<SafeRatio, 'full'>, number> = { '9:16': 9 / 16, '1:1': 1, '16:9': 16 / 9 }
const SIDE_INSET = 0.054
const VERTICAL_INSET = 0.07
const TOLERANCE = 1e-6

/**
 * The part of a picture that remains when it is cropped to a ratio. `aspect` is the picture's width divided by its
 * height.
 */
export function cropArea(ratio: SafeRatio, aspect: number): Area {
  if (ratio === 'full' || !(aspect > 0)) return { left: 0, top: 0, width: 1, height: 1 }
  const shape = SHAPES[ratio]
  const [width, height] = [Math.min(1, shape / aspect), Math.min(1, aspect / shape)]
  return { left: (1 - width) / 2, top: (1 - height) / 2, width, height }
}

/** The part of the cropped picture that other apps don't cover with their buttons. */
export function safeArea(ratio: SafeRatio, aspect: number): Area {
  const { left, top, width, height } = cropArea(ratio, aspect)
  return {
    left: left + width * SIDE_INSET,
    top: top + height * VERTICAL_INSET,
    width: width * (1 - 2 * SIDE_INSET),
    height: height * (1 - 2 * VERTICAL_INSET),
  }
}

const thousandths = (value: number, round: (value: number) => number) => round(value * 1000) / 1000
const floor = (value: number) => thousandths(value, (each) => Math.floor(each + TOLERANCE))
const ceil = (value: number) => thousandths(value, (each) => Math.ceil(each - TOLERANCE))

function offsetWithin(offset: number, from: number, to: number): number {
  const [low, high] = [Math.max(-0.5, ceil(from)), Math.min(0.5, floor(to))]
  if (low > high) return clamp(thousandths((from + to) / 2, Math.round), -0.5, 0.5)
  return clamp(thousandths(offset, Math.round), low, high)
}

/**
 * Moves the caption's box into an area, as close to its old position as possible, and makes it narrower if necessary.
 */
export function fitCaptionBox(style: ResolvedCaptionStyle, area: Area) {
  const boxWidthPercent = clamp(floor(Math.min(style.boxWidthPercent, area.width)), 0.2, 1)
  const left = (1 - boxWidthPercent) / 2
  const textHeight = style.fontSizePx * CAPTION_LINE_HEIGHT * MAX_LINES
  const height = (textHeight + 2 * captionBoxPadding(style).vertical) / CAPTION_FRAME_HEIGHT
  const { topPercent } = captionPlacement({ ...style, boxWidthPercent, offsetXPercent: 0, offsetYPercent: 0 })
  const top = topPercent / 100 - { top: 0, middle: height / 2, bottom: height }[style.position]
  return {
    boxWidthPercent,
    offsetXPercent: offsetWithin(
      style.offsetXPercent,
      area.left - left,
      area.left + area.width - boxWidthPercent - left,
    ),
    offsetYPercent: offsetWithin(style.offsetYPercent, area.top - top, area.top + area.height - height - top),
  }
}
