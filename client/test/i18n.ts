import { createI18n } from 'vue-i18n'
import { inTree, type Texts } from '../i18n/sections.ts'

const files = import.meta.glob<Texts>('../i18n/en-US/**/*.json', { import: 'default', eager: true })

/** The English texts, for tests that mount components: `mount(…, { global: { plugins: [testI18n()] } })`. */
export function testI18n() {
  const i18n = createI18n({ legacy: false, locale: 'en-US', messages: { 'en-US': {} } })
  for (const [file, texts] of Object.entries(files)) i18n.global.mergeLocaleMessage('en-US', inTree(file, texts))
  return i18n
}
