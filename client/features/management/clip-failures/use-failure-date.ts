import { useI18n } from 'vue-i18n'

/** Says when something was, in the reader's own time; a text that is no date stays as it is. */
export function useFailureDate() {
  const { locale } = useI18n()
  return (text: string | null | undefined) => {
    if (!text) return '—'
    const date = new Date(text)
    return Number.isNaN(date.getTime()) ? text : date.toLocaleString(locale.value)
  }
}
