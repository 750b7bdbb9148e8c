/** The small parts of which a subtitle file is written. */

import type { CaptionStyle } from '../../../shared/captions/caption-style.ts'
import { LINE_BREAK, markLineBreaks } from '../../../shared/captions/line-breaks.ts'
import { clamp } from '../../../shared/clamp.ts'

const FONT_FACES: Readonly<Record<string, Readonly<Record<number, string>>>> = {
  'Uncut Sans': { 500: 'Uncut Sans Medium', 600: 'Uncut Sans Semibold' },
  Inter: { 500: 'Inter Medium', 600: 'Inter SemiBold' },
  Poppins: { 500: 'Poppins Medium', 600: 'Poppins SemiBold' },
  Montserrat: { 500: 'Montserrat Medium', 600: 'Montserrat SemiBold' },
  Roboto: { 500: 'Roboto Medium' },
}
const BOLD_FROM = 600

/** Subtitle files write colours as blue, green, red. */
function colorDigits(color: string) {
  const [, red = '', green = '', blue = ''] = /^#([\da-f]{2})([\da-f]{2})([\da-f]{2})$/i.exec(color) ?? []
  if (!red) throw new Error(`caption colour must be #RRGGBB, got ${color}`)
  return `${blue}${green}${red}`.toUpperCase()
}

export function assColour(color: string, opacity = 1): string {
  const transparency = Math.round((1 - clamp(opacity)) * 255)
  return `&H${transparency.toString(16).toUpperCase().padStart(2, '0')}${colorDigits(color)}`
}

/** A colour inside a line. */
export const assOverrideColour = (color: string) => `&H${colorDigits(color)}&`

const two = (value: number) => String(Math.floor(value)).padStart(2, '0')

export function assTime(sec: number): string {
  const total = Math.max(0, Math.round(sec * 100))
  return `${Math.floor(total / 360_000)}:${two((total / 6000) % 60)}:${two((total / 100) % 60)}.${two(total % 100)}`
}

/** A space that is too small to be seen, because the renderer breaks lines only at spaces. */
const HIDDEN_SPACE = String.raw`{\fs0.1} {\fs}`

export const escapeAssText = (text: string) =>
  markLineBreaks(text)
    .replaceAll('\\', '')
    .replaceAll(/[{}]/g, String.raw`\$&`)
    .replaceAll(/\r\n|\r|\n/g, String.raw`\N`)
    .replace(/^ /, String.raw`\h`)
    .replaceAll(LINE_BREAK, HIDDEN_SPACE)

/** The name by which the renderer finds a weight of a font. */
export function assFontFor(family: string, weight: number): { name: string; bold: boolean } {
  const face = FONT_FACES[family]?.[weight]
  return face ? { name: face, bold: false } : { name: family, bold: weight >= BOLD_FROM }
}

/** The place of a line as the digit at that place of a keypad. */
export function assAlignment(
  position: NonNullable<CaptionStyle['position']>,
  align: NonNullable<CaptionStyle['align']>,
): number {
  return { bottom: 1, middle: 4, top: 7 }[position] + { left: 0, center: 1, right: 2 }[align]
}
