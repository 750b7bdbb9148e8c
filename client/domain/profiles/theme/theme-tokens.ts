/*
 * Turns a player's theme into CSS variables for the page, its overlays and its frame. The theme is
 * first reduced to a palette of valid hex colours; `surfaceTokens` then derives a full set of
 * variables for each of the three surfaces, moving text colours towards white or black until they
 * reach the needed contrast. Sizes, angles and border styles are strings that end up in CSS, so
 * they pass only if they match a strict pattern or list, and a usual value replaces the rest.
 */
import type { PageTheme } from '../../../widgets/overlay/page-theme.ts'
import {
  contrastRatio,
  ensureContrast,
  glyphColorOn,
  isHexColor,
  isLightColor,
  mixColors,
  WORDS_CONTRAST,
} from './colors.ts'
import { paletteOf, type ProfileTheme } from './theme.ts'

/**
 * Each pair holds the radius of a box and the smaller one for what lies within it.
 */
const CORNER_RADII = { SHARP: ['4px', '3px'], SOFT: ['12px', '8px'], ROUND: ['20px', '14px'] } as const
const isCornerStyle = (style: unknown): style is keyof typeof CORNER_RADII =>
  typeof style === 'string' && Object.hasOwn(CORNER_RADII, style)
const STATES = { danger: '#ff6b6b', warning: '#ffc247', success: '#8be05b' } as const

/**
 * Anchored at both ends, so nothing can follow the unit. '12px' and '0.5rem' pass; '-1px',
 * '1000px', 'calc(1px)' and a bare '0' don't.
 */
const SIZE = /^\d{1,3}(?:\.\d{1,3})?(?:px|rem|em|%)$/
const ANGLE = /^-?\d{1,3}(?:\.\d{1,3})?deg$/
const BORDER_STYLES = new Set(['none', 'solid', 'dashed', 'dotted', 'double'])

/** Wide enough for any taste, and no cover for what stands beside it. */
const WIDEST_BORDER = '8px'

const sizeOr = (size: string | null | undefined, usual: string) => (size && SIZE.test(size) ? size : usual)
/**
 * CSS border widths take no percentages, so these fall back to the usual size. Anything else is
 * capped: '20px' becomes `min(20px, 8px)`, which draws 8px.
 */
const borderSizeOr = (size: string | null | undefined, usual: string) =>
  size && SIZE.test(size) && !size.endsWith('%') ? `min(${size}, ${WIDEST_BORDER})` : usual
const borderStyleOr = (style: string | null | undefined, usual: string) =>
  style && BORDER_STYLES.has(style) ? style : usual

const readable = (color: string, grounds: string | readonly string[]) => ensureContrast(color, grounds, WORDS_CONTRAST)

interface Surface {
  readonly ground: string
  readonly inner: string
  readonly words: string
  readonly edge: string
  readonly accent: string
}

/** The CSS variables for everything on a surface. `others` are further surfaces of the same colours. */
function surfaceTokens({ ground, inner: wanted, words, edge, accent }: Surface, others: readonly string[] = []) {
  // The text is settled against the main ground first, because the inner ground, the lines and the
  // muted shades are all derived from it.
  const text = readable(words, ground)
  // An inner ground on which the text can't be read gives way to 6% text colour over the ground.
  // Text #F5F5F5 on #0A0A0A with a wanted inner ground of #FFFFFF has a contrast of only about
  // 1.09 there, so #181818 is used.
  const inner = contrastRatio(text, wanted) >= WORDS_CONTRAST ? wanted : mixColors(text, ground, 0.06)
  // The muted and faint words must be readable on the further surfaces, too; accent text and state
  // colours are fitted to the ground and inner ground only.
  const grounds = [ground, inner, ...others]
  // As a fill or line the accent needs only the lower default contrast of 3, so it stays closer to
  // the player's choice than `accentText`, which needs 4.5.
  const shown = ensureContrast(accent, ground)
  const accentText = readable(accent, [ground, inner])
  const states = Object.entries(STATES).map(([name, color]) => [`--color-${name}`, readable(color, [ground, inner])])
  return {
    '--color-card': ground,
    '--color-inner': inner,
    '--color-glass': `color-mix(in oklab, ${ground} 85%, transparent)`,
    '--color-border': edge,
    '--color-line': mixColors(text, ground, 0.24),
    '--color-raised': mixColors(text, ground, 0.12),
    '--color-text': text,
    '--color-muted': readable(mixColors(text, ground, 0.68), grounds),
    '--color-faint': readable(mixColors(text, ground, 0.54), grounds),
    '--color-on-state': isLightColor(ground) ? ground : '#0B0B0F',
    '--accent': shown,
    '--on-accent': readable(glyphColorOn(shown), shown),
    '--accent-text': accentText,
    '--accent-soft': `color-mix(in oklab, ${shown} 15%, transparent)`,
    '--accent-line': `color-mix(in oklab, ${shown} 50%, transparent)`,
    'color-scheme': isLightColor(ground) ? 'light' : 'dark',
    color: text,
    ...Object.fromEntries(states),
  }
}

/** What lies behind the page, and the colours that it is made of. */
function backgroundOf(theme: ProfileTheme, page: string): { background: string; shades: readonly string[] } {
  // Any type but 'gradient' gives the plain page colour. `shades` lists the colours at the ends of
  // the background, against which words are tested later.
  if (theme.pageBackgroundType !== 'gradient') return { background: page, shades: [page] }
  const { pageBackgroundGradientColorStart: first, pageBackgroundGradientColorEnd: last } = theme
  const shades = [isHexColor(first) ? first : '#000000', isHexColor(last) ? last : '#FFFFFF']
  const colors = shades.join(', ')
  const given = theme.pageBackgroundGradientAngle
  const angle = given && ANGLE.test(given) ? given : '180deg'
  switch (theme.pageBackgroundGradientType) {
    case 'radial-gradient':
      return { background: `radial-gradient(${colors})`, shades }
    case 'conic-gradient':
      return { background: `conic-gradient(from ${angle}, ${colors})`, shades }
    default:
      return { background: `linear-gradient(${angle}, ${colors})`, shades }
  }
}

const own = (color: string | null | undefined, usual: string) => (isHexColor(color) ? color : usual)

/**
 * Turns a profile's theme into values for the design tokens. Themes come from other players, so invalid values are
 * dropped, and text colours are corrected until they can be read.
 */
export function themeTokens(theme: ProfileTheme | null | undefined, fontStack?: string): PageTheme | undefined {
  if (!theme) return undefined
  const { page, card, inner, border, text, accent } = paletteOf(theme)
  // A missing or unknown corner style counts as 'SOFT'.
  const [box, within] = CORNER_RADII[isCornerStyle(theme.cornerStyle) ? theme.cornerStyle : 'SOFT']
  const corners = { '--radius-box': box, '--radius-inner': within }
  const cards = {
    ground: own(theme.pageCardBackground, card),
    words: own(theme.pageCardTextColor, text),
    edge: own(theme.pageCardBorder, border),
    inner,
    accent,
  }
  const { background, shades } = backgroundOf(theme, page)
  const words = readable(cards.words, cards.ground)
  // Words outside the cards stand on the background itself, so they must be readable on each of
  // its shades. If they are, the shades join the grounds for muted and faint words. If not, as
  // with #F5F5F5 words on a gradient that ends in white, the shades are left out, since they would
  // push those words towards an extreme, and `--words-ground` carries the card colour.
  const isPageReadable = shades.every((shade) => contrastRatio(words, shade) >= WORDS_CONTRAST)
  // The three sets differ in their ground: `page` uses the page card's own colours, `overlay` the
  // palette's card and `frame` the page colour.
  return {
    page: {
      ...surfaceTokens(cards, isPageReadable ? shades : []),
      ...corners,
      ...(!isPageReadable && { '--words-ground': cards.ground }),
      '--color-page': page,
      '--profile-border-size': borderSizeOr(theme.pageCardBorderSize, '1px'),
      '--profile-border-style': borderStyleOr(theme.pageCardBorderStyle, 'solid'),
      '--avatar-border-color': own(theme.avatarBorderColor, accent),
      '--avatar-border-size': borderSizeOr(theme.avatarBorderSize, '0px'),
      '--avatar-border-style': borderStyleOr(theme.avatarBorderStyle, 'solid'),
      '--avatar-radius': sizeOr(theme.avatarBorderRadius, '50%'),
      ...(fontStack && { '--profile-font': fontStack }),
    },
    overlay: { ...surfaceTokens({ ground: card, words: text, edge: border, inner, accent }), ...corners },
    frame: {
      ...surfaceTokens({ ground: page, words: text, edge: border, inner, accent }),
      ...corners,
      '--color-page': page,
    },
    background,
  }
}
