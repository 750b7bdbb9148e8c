import type { Profile } from '../../../../domain/profiles/profile.ts'
import { isHexColor, isLightColor } from '../../../../domain/profiles/theme/colors.ts'
import { paletteOf } from '../../../../domain/profiles/theme/theme.ts'
import { widgetDefinition, type WidgetKey, type WidgetSize } from '../../../../domain/profiles/widgets.ts'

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

/** Numbers and times are written as this machine writes them, whatever language the player reads. */
const numbers = new Intl.NumberFormat()
const shortNumbers = new Intl.NumberFormat(undefined, { notation: 'compact', maximumFractionDigits: 1 })
export const formatCount = (count: number) => numbers.format(count)
export const formatShortCount = (count: number) => shortNumbers.format(count)

/** Nothing for a time that can't be read. */
export function formatTime(time: string | null | undefined, options: Intl.DateTimeFormatOptions): string | undefined {
  const date = new Date(time ?? NaN)
  return Number.isNaN(date.getTime()) ? undefined : date.toLocaleString(undefined, options)
}

export const SHORT_DAY = { month: 'short', day: 'numeric', year: 'numeric' } as const
