// In plain JavaScript: the compiler takes ten seconds to work out the type of so large a file.
// The package exports its drawings one by one; all together they are only there as a file.
import outlines from '../../node_modules/@tabler/icons/tabler-nodes-outline.json' with { type: 'json' }

export const ICON_VIEW_BOX = 24

export const STYLE_PACK_ICON_PATHS = Object.fromEntries(
  Object.entries(outlines).map(([name, parts]) => [`tabler-${name}`, parts.map(([, { d }]) => d)]),
)

/** Lines grow with the weight of the letters beside them; in units of the view box. */
export const ICON_STROKE_WIDTHS = { 400: 1.5, 500: 1.75, 600: 2, 700: 2.5 }
