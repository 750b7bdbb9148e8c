import type { Profile } from '../../../../domain/profiles/profile.ts'
import { isHexColor, isLightColor } from '../../../../domain/profiles/theme/colors.ts'
import { paletteOf } from '../../../../domain/profiles/theme/theme.ts'
import { widgetDefinition, type WidgetKey, type WidgetSize } from '../../../../domain/profiles/widgets.ts'
import { currentLocale } from '../../../../i18n/index.ts'

/** What the box of every linked account is given. */
export interface PlatformWidgetProps {
  readonly profile: Profile
  readonly size?: WidgetSize
}

/** The platform's own colour, unless the player's theme has a say in it. */
export function platformAccent({ profileTheme }: Profile, widget: WidgetKey): string | undefined {
  const theme = profileTheme ?? {}
  const isThemed = isHexColor(theme.contentCardAccentColor) || isLightColor(paletteOf(theme).card)
  return isThemed ? undefined : widgetDefinition(widget).brandColor
}

export const formatCount = (count: number) => count.toLocaleString(currentLocale())
export const formatShortCount = (count: number) =>
  count.toLocaleString(currentLocale(), { notation: 'compact', maximumFractionDigits: 1 })

/** Nothing for a time that can't be read. */
export function formatTime(time: string | null | undefined, options: Intl.DateTimeFormatOptions): string | undefined {
  const date = new Date(time ?? NaN)
  return Number.isNaN(date.getTime()) ? undefined : date.toLocaleString(currentLocale(), options)
}

export const SHORT_DAY = { month: 'short', day: 'numeric', year: 'numeric' } as const
