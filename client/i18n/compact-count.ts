/*
 * Shortens counts for display, keeping one formatter per locale because creating one is costly.
 */
import { useI18n } from 'vue-i18n'

const compactFormats = new Map<string, Intl.NumberFormat>()

function compactFormatOf(locale: string) {
  const known = compactFormats.get(locale)
  if (known) return known
  const format = new Intl.NumberFormat(locale, { notation: 'compact', maximumFractionDigits: 1 })
  compactFormats.set(locale, format)
  return format
}

/** 1,234 as "1.2K", in the player's language. */
export function useCompactCount(): (count: number) => string {
  const { locale } = useI18n()
  // Reads the locale on each call, so shown counts follow a change of language.
  return (count) => compactFormatOf(locale.value).format(count)
}
