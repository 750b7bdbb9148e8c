/*
 * Loads the texts of the current language before installing the translation plugin, so that the
 * app isn't given an empty one. On the desktop it also passes the language on to the captions.
 */
import { watch } from 'vue'
import { getAppI18n, loadCurrentTexts } from '../../i18n/index.ts'
import { getBridge } from '../build.ts'
import type { AppContext } from '../start.ts'

export default async function i18n({ app }: AppContext) {
  const texts = getAppI18n()
  await loadCurrentTexts()
  app.use(texts)

  // Captions are made in the language of the screens.
  const captions = getBridge()?.captions
  // Both the bridge and this operation may be absent. Otherwise the present language is sent at
  // once and each later change after it; a refusal is ignored.
  if (!captions?.setLanguage) return
  watch(texts.global.locale, (locale) => void captions.setLanguage(locale).catch(() => {}), { immediate: true })
}
