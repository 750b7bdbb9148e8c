import { useI18n } from 'vue-i18n'

/** Formats a time in the reader's time zone. A text that isn't a date stays as it is. */
export function useFailureDate() {
  const { locale } = useI18n()
  return (text: string | null | undefined) => {
    if (!text) return '—'
    const date = new Date(text)
    return Number.isNaN(date.getTime()) ? text : date.toLocaleString(locale.value)
  }
}
