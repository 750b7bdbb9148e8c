import { createI18n, type Composer, type I18n } from 'vue-i18n'
import { DEFAULT_LOCALE, getInitialLocale, type Locale, LOCALE_KEY, locales } from './locale.ts'
import { mergeSections, type Texts } from './sections.ts'

export { getInitialLocale, type Locale, locales } from './locale.ts'

/** Sections that the first screen does without; pages that show them bring them by `loadTexts`. */
export type RareSection =
  | 'pages.activities'
  | 'pages.blog'
  | 'pages.careers'
  | 'pages.community'
  | 'pages.creators'
  | 'pages.dashboard'
  | 'pages.explore'
  | 'pages.games'
  | 'pages.management'
  | 'pages.metrics'
  | 'pages.mgmt'
  | 'pages.pathlume'
  | 'pages.playlist'
  | 'pages.playlists'
  | 'pages.profileTheme'
  | 'pages.reviews'
  | 'pages.userCreate'
  | 'privacy'
  | 'tos'
  | 'contestPolicy'
  | 'legal'

const catalogues = import.meta.glob<Texts>('./catalogues/*.ts', { import: 'default' })
const rareSections = import.meta.glob<Texts>(
  './*/{pages.{activities,blog,careers,community,creators,dashboard,explore,games,management,metrics,mgmt,pathlume,playlist,playlists,profileTheme,reviews,userCreate},privacy,tos,contestPolicy,legal}.json',
  { import: 'default' },
)

/** One form for exactly one, another for all else; a third form comes first and stands for none. */
export function pluralForm(count: number, forms: number): number {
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

export const appTranslate = (key: string): string => composer().t(key)

const loaded = new Map<string, Promise<void>>()
const wantedSections = new Set<RareSection>()

function loadOnce(file: string, load: () => Promise<void>): Promise<void> {
  const running = loaded.get(file) ?? load()
  loaded.set(file, running)
  running.catch(() => loaded.delete(file))
  return running
}

const loadCatalogue = (locale: Locale) =>
  loadOnce(locale, async () => {
    const texts = await catalogues[`./catalogues/${locale}.ts`]?.()
    composer().mergeLocaleMessage(locale, texts ?? {})
  })

const loadSection = (locale: Locale, section: RareSection) => {
  const file = `./${locale}/${section}.json`
  return loadOnce(file, async () => {
    const texts = await rareSections[file]?.()
    if (texts) composer().mergeLocaleMessage(locale, mergeSections({ [file]: texts }))
  })
}

const loadAll = (locale: Locale) =>
  Promise.all([loadCatalogue(locale), ...[...wantedSections].map((section) => loadSection(locale, section))])

async function loadLocale(locale: Locale) {
  await loadAll(locale)
  // A translation holds nearly every text. What it lacks follows, without holding up the first screen.
  if (locale !== DEFAULT_LOCALE) loadAll(DEFAULT_LOCALE).catch(console.warn)
}

/** Brings the texts of the current language. */
export const loadCurrentTexts = () => loadLocale(composer().locale.value as Locale)

/** Pages that show one of the rare sections wait for this before they render. */
export async function loadTexts(...sections: RareSection[]) {
  for (const section of sections) wantedSections.add(section)
  await loadCurrentTexts()
}

/** Changes every text on the screen at once, and remembers the choice. */
export async function setAppLocale(locale: Locale) {
  await loadLocale(locale)
  composer().locale.value = locale
  localStorage.setItem(LOCALE_KEY, locale)
}
