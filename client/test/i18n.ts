import { createI18n } from 'vue-i18n'
import { mergeSections, type Texts } from '../i18n/sections.ts'

const files = import.meta.glob<Texts>('../i18n/en-US/*.json', { import: 'default', eager: true })

/** The English texts, for tests that mount components: `mount(…, { global: { plugins: [testI18n()] } })`. */
export const testI18n = () =>
  createI18n({ legacy: false, locale: 'en-US', messages: { 'en-US': mergeSections(files) as Record<string, string> } })
