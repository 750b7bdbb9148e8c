import type { ThemeLooks } from './theme.ts'

/** The four colours from which all others in a theme are calculated. */
export interface Palette {
  page: string
  card: string
  text: string
  accent: string
}

const channelsOf = (color: string) => [1, 3, 5].map((at) => Number.parseInt(color.slice(at, at + 2), 16))
const hexOf = (channels: readonly number[]) =>
  `#${channels.map((channel) => Math.round(channel).toString(16).padStart(2, '0')).join('')}`.toUpperCase()

/** Mixes two colours. `share` is the part of the first one. */
function mix(one: string, other: string, share: number) {
  const others = channelsOf(other)
  return hexOf(channelsOf(one).map((channel, index) => channel * share + (others[index] ?? 0) * (1 - share)))
}

/** A colour from a hue in degrees, and saturation and lightness from 0 to 1. */
export function colorOf(hue: number, saturation: number, lightness: number) {
  const span = saturation * Math.min(lightness, 1 - lightness)
  const channel = (offset: number) => {
    const turn = (offset + hue / 30) % 12
    return 255 * (lightness - span * Math.max(-1, Math.min(turn - 3, 9 - turn, 1)))
  }
  return hexOf([channel(0), channel(8), channel(4)])
}

/** A whole theme from these colours. With a glow, the page's background fades from that to the page's colour. */
export function themeOf({ page, card, text, accent }: Palette, glow?: string): ThemeLooks {
  const border = mix(text, card, 0.14)
  return {
    pageBackgroundType: glow ? 'gradient' : 'solid',
    pageBackgroundSolidColor: page,
    ...(glow && {
      pageBackgroundGradientType: 'linear-gradient' as const,
      pageBackgroundGradientAngle: '160deg',
      pageBackgroundGradientColorStart: glow,
      pageBackgroundGradientColorEnd: page,
    }),
    pageCardBackground: card,
    pageCardBorder: border,
    pageCardTextColor: text,
    contentCardBackground: card,
    contentCardBorder: border,
    contentCardTextColor: text,
    contentCardSecondaryColor: mix(text, card, 0.62),
    contentCardAccentColor: accent,
    contentCardIconColor: accent,
    contentCardPrimaryColor: accent,
    tabBackground: mix(text, card, 0.06),
    tabHoverBackground: border,
    tabActiveBackground: border,
    tabBorderColor: border,
    tabTextColor: text,
    tabHoverTextColor: text,
    tabActiveTextColor: text,
    layoutHeaderBackground: card,
    layoutHeaderBorder: border,
    layoutContentBackground: card,
    layoutContentBorder: border,
    layoutTextColor: text,
    avatarBorderColor: accent,
  }
}
