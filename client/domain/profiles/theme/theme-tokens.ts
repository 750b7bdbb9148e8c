import type { PageTheme } from '../../../widgets/overlay/page-theme.ts'
import { ensureContrast, glyphColorOn, isHexColor, isLightColor, mixColors } from './colors.ts'
import { paletteOf, type ProfileTheme } from './theme.ts'

const CORNER_RADII = { SHARP: ['4px', '3px'], SOFT: ['12px', '8px'], ROUND: ['20px', '14px'] } as const
const STATES = { danger: '#ff6b6b', warning: '#ffc247', success: '#8be05b' } as const

const SIZE = /^\d{1,3}(?:\.\d{1,3})?(?:px|rem|em|%)$/
const ANGLE = /^-?\d{1,3}(?:\.\d{1,3})?deg$/
const BORDER_STYLES = new Set(['none', 'solid', 'dashed', 'dotted', 'double'])

const sizeOr = (size: string | null | undefined, usual: string) => (size && SIZE.test(size) ? size : usual)
const borderStyleOr = (style: string | null | undefined, usual: string) =>
  style && BORDER_STYLES.has(style) ? style : usual

/** What a surface of the given colours hands to everything that stands on it. */
function surfaceTokens(ground: string, words: string, edge: string, accent: string) {
  const text = ensureContrast(words, ground)
  const shown = ensureContrast(accent, ground)
  const states = Object.entries(STATES).map(([name, color]) => [`--color-${name}`, ensureContrast(color, ground)])
  return {
    '--color-card': ground,
    '--color-glass': `color-mix(in oklab, ${ground} 85%, transparent)`,
    '--color-border': edge,
    '--color-line': mixColors(text, ground, 0.24),
    '--color-raised': mixColors(text, ground, 0.12),
    '--color-text': text,
    '--color-muted': ensureContrast(mixColors(text, ground, 0.68), ground),
    '--color-faint': ensureContrast(mixColors(text, ground, 0.54), ground),
    '--accent': shown,
    '--on-accent': glyphColorOn(shown),
    '--accent-text': shown,
    '--accent-soft': `color-mix(in oklab, ${shown} 15%, transparent)`,
    '--accent-line': `color-mix(in oklab, ${shown} 50%, transparent)`,
    'color-scheme': isLightColor(ground) ? 'light' : 'dark',
    color: text,
    ...Object.fromEntries(states),
  }
}

function backgroundOf(theme: ProfileTheme, page: string) {
  if (theme.pageBackgroundType !== 'gradient') return page
  const { pageBackgroundGradientColorStart: first, pageBackgroundGradientColorEnd: last } = theme
  const colors = `${isHexColor(first) ? first : '#000000'}, ${isHexColor(last) ? last : '#FFFFFF'}`
  const given = theme.pageBackgroundGradientAngle
  const angle = given && ANGLE.test(given) ? given : '180deg'
  switch (theme.pageBackgroundGradientType) {
    case 'radial-gradient':
      return `radial-gradient(${colors})`
    case 'conic-gradient':
      return `conic-gradient(from ${angle}, ${colors})`
    default:
      return `linear-gradient(${angle}, ${colors})`
  }
}

/**
 * Brings a profile's theme on the page, in the tokens that every screen is drawn with. Players write themes for others to
 * see: only valid colours, sizes and words get through, and words can always be told from their ground.
 */
export function themeTokens(theme: ProfileTheme | null | undefined, fontStack?: string): PageTheme | undefined {
  if (!theme) return undefined
  const colors = paletteOf(theme)
  const own = (color: string | null | undefined, usual: string) => (isHexColor(color) ? color : usual)
  const [box, inner] = (theme.cornerStyle && CORNER_RADII[theme.cornerStyle]) || CORNER_RADII.SOFT
  const shared = {
    '--color-inner': colors.inner,
    '--radius-box': box,
    '--radius-inner': inner,
  }
  const onCards = surfaceTokens(colors.card, colors.text, colors.border, colors.accent)
  const onPage = surfaceTokens(
    own(theme.pageCardBackground, colors.card),
    own(theme.pageCardTextColor, colors.text),
    own(theme.pageCardBorder, colors.border),
    colors.accent,
  )
  return {
    page: {
      ...onPage,
      ...shared,
      '--color-page': colors.page,
      '--profile-border-size': sizeOr(theme.pageCardBorderSize, '1px'),
      '--profile-border-style': borderStyleOr(theme.pageCardBorderStyle, 'solid'),
      '--avatar-border-color': own(theme.avatarBorderColor, colors.accent),
      '--avatar-border-size': sizeOr(theme.avatarBorderSize, '0px'),
      '--avatar-border-style': borderStyleOr(theme.avatarBorderStyle, 'solid'),
      '--avatar-radius': sizeOr(theme.avatarBorderRadius, '50%'),
      ...(fontStack && { '--profile-font': fontStack }),
    },
    overlay: { ...onCards, ...shared },
    frame: {
      ...surfaceTokens(colors.page, colors.text, colors.border, colors.accent),
      ...shared,
      '--color-page': colors.page,
    },
    background: backgroundOf(theme, colors.page),
  }
}
