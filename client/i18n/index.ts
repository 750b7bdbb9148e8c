import { createI18n, type Composer, type I18n } from 'vue-i18n'
import { DEFAULT_LOCALE, getInitialLocale, type Locale, LOCALE_KEY, locales } from './locale.ts'
import { inTree, type Texts } from './sections.ts'

export { getInitialLocale, type Locale, locales } from './locale.ts'

/**
 * A file that stands directly in `en-US/`; lint knows them. It comes with the page or the dialog that names it, while the
 * files in `first/` are there from the start.
 */
export type TextSection = string

interface Language {
  first: Record<string, Texts>
  later: Record<string, () => Promise<Texts>>
}

const languages = import.meta.glob<Language>('./*/index.ts')

/** One form for exactly one, another for all else; a third form comes first and stands for none. */
function pluralForm(count: number, forms: number): number {
  const size = Math.abs(count)
  if (forms < 3) return size === 1 ? 0 : Math.min(1, forms - 1)
  return size === 0 ? 0 : size === 1 ? 1 : 2
}

type AppI18n = I18n<Record<string, Texts>, Record<string, never>, Record<string, never>, string, false>
let instance: AppI18n | undefined

export function getAppI18n(): AppI18n {
  instance ??= createI18n({
    legacy: false,
    locale: getInitialLocale(),
    fallbackLocale: DEFAULT_LOCALE,
    // Named empty, so that all count as available; their texts follow when they are chosen.
    messages: Object.fromEntries(locales.map(({ id }) => [id, {}])),
    pluralRules: Object.fromEntries(locales.map(({ id }) => [id, pluralForm])),
    missingWarn: false,
    fallbackWarn: false,
  }) as unknown as AppI18n
  return instance
}

const composer = () => getAppI18n().global as unknown as Composer

export const appTranslate = (key: string, values: Readonly<Record<string, string>> = {}): string =>
  composer().t(key, values)

const loaded = new Map<string, Promise<void>>()
/** What may stand on the screen by now, so that another language needs it before it shows. */
const shownSections = new Set<TextSection>()

function loadOnce(name: string, load: () => Promise<void>): Promise<void> {
  const running = loaded.get(name) ?? load()
  loaded.set(name, running)
  running.catch(() => loaded.delete(name))
  return running
}

async function languageOf(locale: Locale): Promise<Language> {
  const language = await languages[`./${locale}/index.ts`]?.()
  if (!language) throw new Error(`there are no texts in ${locale}`)
  return language
}

const loadFirst = (locale: Locale) =>
  loadOnce(locale, async () => {
    const { first } = await languageOf(locale)
    for (const [file, texts] of Object.entries(first)) composer().mergeLocaleMessage(locale, inTree(file, texts))
  })

const loadSection = (locale: Locale, section: TextSection) =>
  loadOnce(`${locale}/${section}`, async () => {
    const { later } = await languageOf(locale)
    const file = `./${section}.json`
    const texts = await later[file]?.()
    if (!texts) throw new Error(`there is no section of texts named ${section}`)
    composer().mergeLocaleMessage(locale, inTree(file, texts))
  })

const loadAll = (locale: Locale, sections: Iterable<TextSection>) =>
  Promise.all([loadFirst(locale), ...Array.from(sections, (section) => loadSection(locale, section))])

async function loadLocale(locale: Locale, sections: Iterable<TextSection>) {
  await loadAll(locale, sections)
  // A translation holds nearly every text. What it lacks follows, without holding up the screen.
  if (locale !== DEFAULT_LOCALE) loadAll(DEFAULT_LOCALE, sections).catch(console.warn)
}

export const currentLocale = () => composer().locale.value as Locale

/** Whatever shows one of these sections waits for this before it renders. */
export async function loadTexts(...sections: TextSection[]) {
  let locale: Locale
  do {
    locale = currentLocale()
    await loadLocale(locale, sections)
  } while (locale !== currentLocale())
  for (const section of sections) shownSections.add(section)
}

/** Brings the texts that are there from the start, in the current language. */
export const loadCurrentTexts = () => loadTexts()

/** Fetches a page or a dialog together with its texts: `defineAsyncComponent(withTexts(() => import(…), 'wins'))`. */
export const withTexts =
  <Loaded>(load: () => Promise<Loaded>, ...sections: TextSection[]) =>
  async (): Promise<Loaded> => {
    const [component] = await Promise.all([load(), loadTexts(...sections)])
    return component
  }

/** Changes every text on the screen at once, and remembers the choice. */
export async function setAppLocale(locale: Locale) {
  let known: number
  do {
    known = shownSections.size
    await loadLocale(locale, shownSections)
  } while (known < shownSections.size) // a page has opened meanwhile
  composer().locale.value = locale
  localStorage.setItem(LOCALE_KEY, locale)
}
