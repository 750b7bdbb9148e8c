/** In the order in which a browser's language picks one. */
export const locales = [
  { id: 'en-US', name: 'English', nativeName: 'English' },
  { id: 'fr-FR', name: 'French', nativeName: 'Français' },
  { id: 'es-ES', name: 'Spanish', nativeName: 'Español' },
  { id: 'pt-BR', name: 'Portuguese (Brazil)', nativeName: 'Português (Brasil)' },
  { id: 'de-DE', name: 'German', nativeName: 'Deutsch' },
  { id: 'zh-CN', name: 'Chinese (Simplified)', nativeName: '简体中文' },
  { id: 'ja-JP', name: 'Japanese', nativeName: '日本語' },
] as const
/**
 * A union of the ids above, so a new entry in the list extends it.
 */
export type Locale = (typeof locales)[number]['id']

export const DEFAULT_LOCALE = 'en-US'
/** Where the browser keeps the player's choice. */
export const LOCALE_KEY = 'user-locale'

/**
 * Only a full id counts: "de-DE" passes, "de" doesn't.
 */
const isLocale = (text: string | null): text is Locale => locales.some(({ id }) => id === text)

/**
 * The stored choice comes first, then the browser's exact locale, then its language alone, and
 * finally English.
 */
export function getInitialLocale(): Locale {
  const stored = localStorage.getItem(LOCALE_KEY)
  if (isLocale(stored)) return stored
  const browser = navigator.language
  if (isLocale(browser)) return browser
  const language = browser.split('-')[0] ?? ''
  // "de-AT" is cut to "de" and finds "de-DE". If several ids shared a language, the earliest in
  // the list would win.
  return locales.find(({ id }) => language !== '' && id.startsWith(language))?.id ?? DEFAULT_LOCALE
}
