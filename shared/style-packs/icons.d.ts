import type { FontWeight } from './pack.ts'

/** The side of the square that icons are drawn in. */
export const ICON_VIEW_BOX: number

/** SVG paths by icon name, to be stroked, not filled. They are large: load this module when an icon is needed. */
export const STYLE_PACK_ICON_PATHS: Readonly<Record<string, readonly string[]>>

/** Lines grow with the weight of the letters beside them; in units of the view box. */
export const ICON_STROKE_WIDTHS: Readonly<Record<FontWeight, number>>
