import { z } from 'zod'
import type { StoredTheme } from './records.ts'

const FONTS = [
  'Uncut Sans',
  'JetBrains Mono',
  'Inter',
  'Source Serif 4',
  'DM Sans',
  'Manrope',
  'Monocraft',
  'Silkscreen',
  'Orbitron',
  'Bungee',
  'MedievalSharp',
  'Cinzel',
  'Pirata One',
] as const
export const isFont = (name: string) => FONTS.some((font) => font === name)

const ANIMATIONS = ['none', 'fade-in', 'slide-up', 'scale-in', 'blur-reveal', 'stagger-rise', 'glow-pulse'] as const

/** Everybody who looks at a profile loads its theme as styles, so only simple values are accepted. */
export const hexColor = z.string().regex(/^#[\da-f]{6}$/i, 'Not a colour such as #2CDDB9')
/** The name of an icon in the icon library. */
export const iconName = z
  .string()
  .max(50)
  .regex(/^[a-z\d]+(?:-[a-z\d]+)*$/)
const color = hexColor.nullable()
const size = z
  .string()
  .regex(/^\d{1,3}(?:\.\d{1,3})?(?:px|rem|em|%)$/, 'Not a size such as 2px')
  .nullable()
const angle = z
  .string()
  .regex(/^-?\d{1,3}(?:\.\d{1,3})?deg$/, 'Not an angle such as 160deg')
  .nullable()
const borderStyle = z.enum(['none', 'solid', 'dashed', 'dotted', 'double']).nullable()

/** The fields that players can store, copy from each other and export to files. */
export const themeLooks = z
  .object({
    pageBackgroundType: z.enum(['solid', 'gradient']).nullable(),
    pageBackgroundSolidColor: color,
    pageBackgroundGradientType: z.enum(['linear-gradient', 'radial-gradient', 'conic-gradient']).nullable(),
    pageBackgroundGradientAngle: angle,
    pageBackgroundGradientColorStart: color,
    pageBackgroundGradientColorEnd: color,
    pageCardBackground: color,
    pageCardBorder: color,
    pageCardBorderSize: size,
    pageCardBorderStyle: borderStyle,
    pageCardTextColor: color,
    contentCardBackground: color,
    contentCardBorder: color,
    contentCardTextColor: color,
    contentCardSecondaryColor: color,
    contentCardAccentColor: color,
    contentCardIconColor: color,
    contentCardPrimaryColor: color,
    tabBackground: color,
    tabHoverBackground: color,
    tabActiveBackground: color,
    tabBorderColor: color,
    tabTextColor: color,
    tabHoverTextColor: color,
    tabActiveTextColor: color,
    layoutHeaderBackground: color,
    layoutHeaderBorder: color,
    layoutContentBackground: color,
    layoutContentBorder: color,
    layoutTextColor: color,
    avatarBorderColor: color,
    avatarBorderSize: size,
    avatarBorderStyle: borderStyle,
    avatarBorderRadius: size,
    cornerStyle: z.enum(['SHARP', 'SOFT', 'ROUND']).nullable(),
    customFont: z.enum(FONTS).nullable(),
    customAnimation: z.enum(ANIMATIONS).nullable(),
  })
  .partial()

/** Also contains the fields that belong to the profile's layout. */
export const themeFields = themeLooks.extend({
  gridStyle: z.enum(['BENTO', 'RAIL', 'UNIFORM']).nullish(),
  hideRatingsTab: z.boolean().nullish(),
  hidePlaylistsTab: z.boolean().nullish(),
})

export type ThemeLooks = z.infer<typeof themeLooks>
export type ThemeFields = z.infer<typeof themeFields>

/** Fields that a theme doesn't set have the same values as in our own theme. */
const USUAL_LOOKS = Object.fromEntries(Object.keys(themeLooks.shape).map((field) => [field, undefined])) as {
  [Field in keyof ThemeLooks]-?: undefined
}
const USUAL_LAYOUT = { gridStyle: undefined, hideRatingsTab: undefined, hidePlaylistsTab: undefined }

export const looksView = (looks: ThemeLooks) => ({ ...USUAL_LOOKS, ...looks })
export const themeView = (theme: StoredTheme) => ({ ...USUAL_LOOKS, ...USUAL_LAYOUT, ...theme })

/** Whether anything but the arrangement of the boxes is set. */
export const hasLooks = (theme: ThemeFields | undefined) =>
  Object.keys(theme ?? {}).some((field) => Object.hasOwn(themeLooks.shape, field))

/** A field with null is removed. */
export function changeTheme<Theme extends ThemeFields>(theme: Theme, changes: ThemeFields): Theme {
  const fields = Object.entries({ ...theme, ...changes }).filter(([, value]) => value !== null && value !== undefined)
  return Object.fromEntries(fields) as Theme
}
