import { getInitialLocale } from '../../client/i18n/locale.ts'
import type english from '../../client/i18n/en-US/captureWindows.json'

type Texts = typeof english

const languages = import.meta.glob<Texts>('../../client/i18n/*/captureWindows.json', { import: 'default' })

async function textsOf(locale: string): Promise<Texts> {
  const texts = await languages[`../../client/i18n/${locale}/captureWindows.json`]?.()
  if (!texts) throw new Error(`there are no texts in ${locale}`)
  return texts
}

// The main window shares this page's storage, so the language chosen there is used here, too.
const locale = getInitialLocale()
document.documentElement.lang = locale

/** The texts of the windows that are shown over a game. */
export const texts = await textsOf(locale)
