/*
 * Reads and changes the looks of a profile theme. Reading condenses its many fields into a palette
 * of six colours, with defaults for what is missing or invalid; writing spreads such colours over
 * the fields that share a role and then rebuilds the background in `withBackground`. Further
 * functions match themes with presets, strip them for copying, merge and compare them. The
 * functions leave the themes they are given unchanged and return new ones, so callers must use the
 * result.
 */
import type { CornerStyle, GridStyle, ProfileTheme } from '../../../../shared/service/profiles.ts'
import { isHexColor, mixColors } from './colors.ts'

export type { CornerStyle, GridStyle, ProfileTheme } from '../../../../shared/service/profiles.ts'

export const GRID_STYLES: readonly GridStyle[] = ['BENTO', 'RAIL', 'UNIFORM']
export const CORNER_STYLES: readonly CornerStyle[] = ['SHARP', 'SOFT', 'ROUND']

export interface Palette {
  readonly page: string
  readonly card: string
  readonly inner: string
  readonly border: string
  readonly text: string
  readonly accent: string
}

/**
 * Expects six colours parted by single spaces, in the order page, card, inner, border, text,
 * accent. A missing one becomes an empty string without an error.
 */
const palette = (colors: string): Palette => {
  const [page = '', card = '', inner = '', border = '', text = '', accent = ''] = colors.split(' ')
  return { page, card, inner, border, text, accent }
}

export const DEFAULT_PALETTE = palette('#000000 #0A0A0A #171717 #262626 #F5F5F5 #2CDDB9')

export const THEME_PRESETS = [
  { key: 'kestova', name: 'Kestova', palette: DEFAULT_PALETTE },
  { key: 'zell', name: 'Zell', palette: palette('#120826 #1A0D36 #241247 #3D2370 #F1E8FF #B06BFF') },
  { key: 'pardo', name: 'Pardo', palette: palette('#24061A #300A24 #3E0E2F #631A4C #FFE6F4 #FF4FB0') },
  { key: 'torrib', name: 'Torrib', palette: palette('#1E1C06 #28260B #333010 #54501C #FBFBE4 #EEF23A') },
  { key: 'spork', name: 'Spork', palette: palette('#030B1F #061330 #0A1B3F #163064 #E3F1FF #3DA9FF') },
  { key: 'snow', name: 'Snow', palette: palette('#F4F6F6 #FFFFFF #F4F6F6 #E5E5E5 #0A0A0A #0A0A0A') },
] as const

export const ACCENT_SWATCHES = ['#2CDDB9', '#F22C95', '#D7DD2C', '#7F2CDD', '#3DA9FF', '#F97316'] as const

/**
 * These radii are compared with a theme's stored radius as exact strings. After a change here,
 * themes that hold the old value would no longer be recognised as having that shape.
 */
export const AVATAR_SHAPES = { CIRCLE: '50%', ROUNDED: '22%', SQUARE: '8px' } as const
export type AvatarShape = keyof typeof AVATAR_SHAPES
const shapes = Object.keys(AVATAR_SHAPES) as AvatarShape[]

/** Undefined for a radius of the theme's own. */
export const avatarShapeOf = ({ avatarBorderRadius: radius }: ProfileTheme): AvatarShape | undefined =>
  radius ? shapes.find((shape) => AVATAR_SHAPES[shape] === radius) : 'CIRCLE'

const colorOr = (color: string | null | undefined, usual: string) => (isHexColor(color) ? color : usual)

/**
 * Each colour is read from one field that stands for its whole role. `applyPalette` must therefore
 * write all of these fields, or a palette would not come back as it was applied.
 */
export function paletteOf(theme: ProfileTheme): Palette {
  return {
    page: colorOr(theme.pageBackgroundSolidColor, DEFAULT_PALETTE.page),
    card: colorOr(theme.contentCardBackground, DEFAULT_PALETTE.card),
    inner: colorOr(theme.tabBackground, DEFAULT_PALETTE.inner),
    border: colorOr(theme.contentCardBorder, DEFAULT_PALETTE.border),
    text: colorOr(theme.contentCardTextColor, DEFAULT_PALETTE.text),
    accent: colorOr(theme.contentCardAccentColor, DEFAULT_PALETTE.accent),
  }
}

/** A whole palette from the four colours that players choose. */
export const derivePalette = ({ page, card, text, accent }: Omit<Palette, 'inner' | 'border'>): Palette => ({
  page,
  card,
  inner: mixColors(text, card, 0.06),
  border: mixColors(text, card, 0.14),
  text,
  accent,
})

/**
 * Case is ignored because mixed colours come out in capitals while stored ones may not. A missing
 * colour equals none.
 */
const isSameColor = (one: string | null | undefined, other: string) => one?.toLowerCase() === other.toLowerCase()

export const backgroundTypeOf = ({ pageBackgroundType: type }: ProfileTheme) =>
  type === 'gradient' ? 'gradient' : 'solid'

/**
 * 30% accent over the page colour: the default accent #2CDDB9 on black gives #0D4238.
 */
const usualGradientStart = ({ accent, page }: Pick<Palette, 'accent' | 'page'>) => mixColors(accent, page, 0.3)

/** The start that the player chose; one that only follows from the palette is not kept. */
function chosenGradientStart(theme: ProfileTheme) {
  const start = theme.pageBackgroundGradientColorStart
  return start && !isSameColor(start, usualGradientStart(paletteOf(theme))) ? start : undefined
}

/**
 * Takes the old gradient start out of the theme first, so that it survives only if it is passed in
 * as `chosenStart`. Otherwise a start derived from former colours would linger and later pass for
 * the player's choice.
 */
function withBackground(
  { pageBackgroundGradientColorStart: _old, ...theme }: ProfileTheme,
  type: 'solid' | 'gradient',
  colors: Pick<Palette, 'accent' | 'page'>,
  chosenStart?: string,
): ProfileTheme {
  // A solid background still carries the chosen start, so switching back to a gradient restores
  // it.
  if (type === 'solid') {
    return {
      ...theme,
      pageBackgroundType: type,
      pageBackgroundSolidColor: colors.page,
      ...(chosenStart && { pageBackgroundGradientColorStart: chosenStart }),
    }
  }
  // Direction and end are set anew each time, replacing whatever the theme held: 160 degrees,
  // ending in the page colour.
  return {
    ...theme,
    pageBackgroundType: type,
    pageBackgroundSolidColor: colors.page,
    pageBackgroundGradientType: 'linear-gradient',
    pageBackgroundGradientAngle: '160deg',
    pageBackgroundGradientColorStart: chosenStart ?? usualGradientStart(colors),
    pageBackgroundGradientColorEnd: colors.page,
  }
}

const accentFields = (accent: string): ProfileTheme => ({
  contentCardAccentColor: accent,
  contentCardIconColor: accent,
  contentCardPrimaryColor: accent,
  avatarBorderColor: accent,
})

/**
 * Paints every role of the palette and keeps the kind of background. No chosen start is passed on,
 * so a gradient takes its start from the new palette even if the player had picked another;
 * `applyAccent` keeps such a pick.
 */
export function applyPalette(theme: ProfileTheme, colors: Palette): ProfileTheme {
  const { card, inner, border, text, accent } = colors
  const painted: ProfileTheme = {
    ...theme,
    pageCardBackground: card,
    contentCardBackground: card,
    layoutHeaderBackground: card,
    layoutContentBackground: card,
    pageCardBorder: border,
    contentCardBorder: border,
    tabHoverBackground: border,
    tabActiveBackground: border,
    tabBorderColor: border,
    layoutHeaderBorder: border,
    layoutContentBorder: border,
    pageCardTextColor: text,
    contentCardTextColor: text,
    tabTextColor: text,
    tabHoverTextColor: text,
    tabActiveTextColor: text,
    layoutTextColor: text,
    contentCardSecondaryColor: mixColors(text, card, 0.62),
    tabBackground: inner,
    ...accentFields(accent),
  }
  return withBackground(painted, backgroundTypeOf(theme), colors)
}

/**
 * The chosen start is looked up in the theme with its old accent. Looked up after the accent had
 * changed, a start derived from the old one would no longer match and would be kept by mistake.
 */
export const applyAccent = (theme: ProfileTheme, accent: string): ProfileTheme =>
  withBackground(
    { ...theme, ...accentFields(accent) },
    backgroundTypeOf(theme),
    { accent, page: paletteOf(theme).page },
    chosenGradientStart(theme),
  )

export const setBackgroundType = (theme: ProfileTheme, type: 'solid' | 'gradient'): ProfileTheme =>
  withBackground(theme, type, paletteOf(theme), chosenGradientStart(theme))

/** The ready palette that a theme has, if any. */
export function presetKeyOf(theme: ProfileTheme): string | undefined {
  // Missing fields count as defaults here, so an empty theme has the preset 'kestova'.
  const own = paletteOf(theme)
  // `inner` is not compared, so a theme that differs from a preset only in its inner colour still
  // matches.
  const compared = ['page', 'card', 'border', 'text', 'accent'] as const
  return THEME_PRESETS.find((preset) => compared.every((color) => isSameColor(own[color], preset.palette[color])))?.key
}

/** Only the looks of a theme, for another profile or for players' own collections. */
export function copyableTheme(theme: ProfileTheme | null | undefined): ProfileTheme {
  // Identity, dates, grid style and the hidden tabs belong to the one profile and are taken out;
  // everything else is copied. No theme gives an empty object.
  const {
    profileThemeId: _id,
    createdAt: _created,
    updatedAt: _updated,
    gridStyle: _grid,
    hideRatingsTab: _ratings,
    hidePlaylistsTab: _playlists,
    ...looks
  } = theme ?? {}
  return looks
}

/**
 * Null and undefined leave the base's value in place when themes are combined, while false and
 * other falsy values replace it.
 */
const isSet = ([, value]: [string, unknown]) => value !== null && value !== undefined

/** Combines two themes: fields of the second replace those of the first. */
export const overlayTheme = (base: ProfileTheme, theme: ProfileTheme): ProfileTheme => ({
  ...base,
  ...Object.fromEntries(Object.entries(copyableTheme(theme)).filter(isSet)),
})

/**
 * Goes through the fields of both themes, so one that only the second has counts as well. Missing,
 * undefined and null are equal. Other values are compared strictly: ids and dates matter, and so
 * does the case of a hex colour.
 */
export function themesEqual(one: ProfileTheme, other: ProfileTheme): boolean {
  const names = Object.keys({ ...one, ...other }) as (keyof ProfileTheme)[]
  return names.every((name) => (one[name] ?? null) === (other[name] ?? null))
}
