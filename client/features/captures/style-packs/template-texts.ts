import { useI18n } from 'vue-i18n'
import type { StylePackSummary } from '../../../../shared/bridge/style-packs.ts'

/** Names and descriptions of the built-in templates, translated if possible. */
export function useTemplateTexts() {
  const { t, te } = useI18n()
  return ({ id, description = '' }: StylePackSummary) => {
    const key = `pages.captures.stylePacks.create.templates.${id}`
    return te(key) ? t(key) : description
  }
}
