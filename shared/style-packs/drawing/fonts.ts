import type { PackFont } from '../pack.ts'

const FALLBACK = "'Uncut Sans', 'DejaVu Sans', sans-serif"

/** The name under which a player's own font is known to pages. */
export const userFontFamily = (id: string) => `user-font-${id}`

export function fontFamilyStack(font: PackFont): string {
  if (font === 'Uncut Sans') return FALLBACK
  return `'${typeof font === 'string' ? font : userFontFamily(font.userFontId)}', ${FALLBACK}`
}
