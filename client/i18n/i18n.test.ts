/*
 * Tests the choice of the starting language, the syntax of messages, switching languages and
 * loading sections. All tests share one i18n instance, so texts merged or loaded by one are still
 * there for the next, and only the language is set back after each.
 */
import { afterEach, expect, test, vi } from 'vitest'
import firstDesktop from './de-DE/first/desktop.json'
import desktop from './de-DE/desktop.json'
import legal from './de-DE/legal.json'
import { getAppI18n, getInitialLocale, loadCurrentTexts, loadTexts, locales, setAppLocale } from './index.ts'

const { t, mergeLocaleMessage } = getAppI18n().global as unknown as {
  t: (key: string, ...values: unknown[]) => string
  mergeLocaleMessage: (locale: string, texts: object) => void
}

afterEach(() => setAppLocale('en-US'))

// A stored choice counts only if it is a known locale, so "xx" gives way to the browser. "pt-PT"
// has no exact match and finds "pt-BR" by its language, while Korean has none and ends in English.
test.each([
  ['de-DE', 'fr-FR', 'de-DE'],
  ['xx', 'pt-PT', 'pt-BR'],
  [null, 'es', 'es-ES'],
  [null, 'de-AT', 'de-DE'],
  [null, 'ko-KR', 'en-US'],
])('stored %s and a browser in %s start in %s', (stored, browser, expected) => {
  if (stored) localStorage.setItem('user-locale', stored)
  vi.spyOn(navigator, 'language', 'get').mockReturnValue(browser)
  expect(getInitialLocale()).toBe(expected)
})

test('the syntax of the texts holds in every language', () => {
  // With two forms, zero takes the plural; with three, it takes the first. The at sign is quoted
  // because vue-i18n would otherwise read it as a link to another message.
  const texts = {
    clips: '{count} clip | {count} clips',
    captions: 'No captions | 1 Caption | {count} Captions',
    mail: "you{'@'}example.com, 100% for $5",
  }
  for (const { id } of locales) {
    mergeLocaleMessage(id, { test: texts })
    const shown = [0, 1, 5].flatMap((count) => [t('test.clips', count), t('test.captions', { count })])
    expect(shown).toEqual(['0 clips', 'No captions', '1 clip', '1 Caption', '5 clips', '5 Captions'])
    expect(t('test.mail')).toBe('you@example.com, 100% for $5')
  }
})

test('another language shows at once, with English for what it lacks, and is remembered', async () => {
  await loadCurrentTexts()
  mergeLocaleMessage('fr-FR', { labels: { close: 'Fermer' }, test: {} })
  mergeLocaleMessage('en-US', { test: { onlyEnglish: 'Only here' } })
  await setAppLocale('fr-FR')
  expect([t('labels.close'), t('test.onlyEnglish')]).toEqual(['Fermer', 'Only here'])
  expect(localStorage.getItem('user-locale')).toBe('fr-FR')
})

test('a section joins the texts that are there, also in a language that is chosen meanwhile', async () => {
  await loadCurrentTexts()
  // The language changes while a section is loading, so both calls have to notice and load again
  // what the other has added. The expected texts come from `first/desktop.json` and
  // `desktop.json`, which must merge under one key without replacing each other.
  await Promise.all([loadTexts('desktop'), setAppLocale('de-DE'), loadTexts('legal')])
  const shown = ['desktop.window.close', 'desktop.settings.heading', 'legal.riotNotice'].map((key) => t(key))
  expect(shown).toEqual([firstDesktop.window.close, desktop.settings.heading, legal.riotNotice])
})

test('a section that does not exist harms no other', async () => {
  const name = 'no.such'
  await expect(loadTexts(name)).rejects.toThrow(name)
  // The failed name never joins the shown sections, so later loads don't ask for it again.
  await loadTexts('wins')
  expect(t('wins.close')).toBe('Close')
})
