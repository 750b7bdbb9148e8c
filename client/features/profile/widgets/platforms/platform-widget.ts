/*
 * Shared parts of the boxes for linked accounts: their inputs, their accent colour, and numbers
 * and times written for the current language.
 */
import type { Profile } from '../../../../domain/profiles/profile.ts'
import { isHexColor, isLightColor } from '../../../../domain/profiles/theme/colors.ts'
import { paletteOf } from '../../../../domain/profiles/theme/theme.ts'
import { widgetDefinition, type WidgetKey, type WidgetSize } from '../../../../domain/profiles/widgets.ts'
import { currentLocale } from '../../../../i18n/index.ts'

/** The inputs of each linked account's box. */
export interface PlatformWidgetProps {
  readonly profile: Profile
  readonly size?: WidgetSize
}

/** The platform's own colour. Undefined if the player's theme sets the colours. */
export function platformAccent({ profileTheme }: Profile, widget: WidgetKey): string | undefined {
  const theme = profileTheme ?? {}
  // Either a valid accent colour or a light card is enough to give up the platform's own colour.
  const isThemed = isHexColor(theme.contentCardAccentColor) || isLightColor(paletteOf(theme).card)
  return isThemed ? undefined : widgetDefinition(widget).brandColor
}

export const formatCount = (count: number) => count.toLocaleString(currentLocale())
/**
 * In English, 1234 becomes `1.2K`.
 */
export const formatShortCount = (count: number) =>
  count.toLocaleString(currentLocale(), { notation: 'compact', maximumFractionDigits: 1 })

/** Undefined for a time that can't be read. */
export function formatTime(time: string | null | undefined, options: Intl.DateTimeFormatOptions): string | undefined {
  // `new Date(null)` would be the start of 1970, so a missing time is turned into NaN, which leads
  // to undefined like unreadable text does.
  const date = new Date(time ?? NaN)
  return Number.isNaN(date.getTime()) ? undefined : date.toLocaleString(currentLocale(), options)
}

export const SHORT_DAY = { month: 'short', day: 'numeric', year: 'numeric' } as const
