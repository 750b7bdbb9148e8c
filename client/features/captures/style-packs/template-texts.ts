import { useI18n } from 'vue-i18n'
import type { StylePackSummary } from '../../../../shared/bridge/style-packs.ts'

/** What is said about the templates that the program brings, in the player's language where that is known. */
export function useTemplateTexts() {
  const { t, te } = useI18n()
  return ({ id, description = '' }: StylePackSummary) => {
    const key = `pages.captures.stylePacks.create.templates.${id}`
    return te(key) ? t(key) : description
  }
}
