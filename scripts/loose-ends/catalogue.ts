/*
 * Reads the JSON files of each language into flat maps from a dotted key to its text and section.
 * This happens once, when the module loads, and the other checks share the results. A file that
 * can't be read or parsed ends the process with 1.
 */
import { readdirSync, readFileSync } from 'node:fs'
import { join } from 'node:path'
import { root } from './sources.ts'

const folder = join(root, 'client', 'i18n')

export interface Texts {
  [name: string]: string | Texts
}

export interface Message {
  text: string
  /** The file that holds it, as in `first/labels` or `pages.captures`. */
  section: string
}
type Catalogue = ReadonlyMap<string, Message>

/** What all keys in a section begin with. */
export const startOf = (section: string) => section.replace('first/', '')

/**
 * Nested names are joined with dots: `{ "a": { "b": "Yes" } }` under the key `labels` yields
 * `labels.a.b` with "Yes".
 */
function* messages(texts: string | Texts, key: string): Generator<[string, string]> {
  if (typeof texts === 'string') yield [key, texts]
  else for (const [name, each] of Object.entries(texts)) yield* messages(each, `${key}.${name}`)
}

function readTexts(locale: string, section: string): Texts {
  const path = `client/i18n/${locale}/${section}.json`
  try {
    return JSON.parse(readFileSync(join(root, path), 'utf8')) as Texts
  } catch (error) {
    console.log(`${path} can't be read: ${(error as Error).message}`)
    process.exit(1)
  }
}

function readCatalogue(locale: string): Catalogue {
  const files = readdirSync(join(folder, locale), { recursive: true, encoding: 'utf8' })
  const sections = files
    .filter((file) => file.endsWith('.json'))
    .map((file) => file.slice(0, -'.json'.length).replaceAll('\\', '/'))
  return new Map(
    sections.flatMap((section) => {
      // The key loses `first/` but the section keeps it: texts in `first/labels` get keys such as
      // `labels.save`.
      const texts = readTexts(locale, section)
      return [...messages(texts, startOf(section))].map(([key, text]) => [key, { text, section }])
    }),
  )
}

export const locales = readdirSync(folder).filter((name) => /^[a-z]{2}-[A-Z]{2}$/.test(name))

export const english = readCatalogue('en-US')
export const translations = new Map(
  locales.filter((locale) => locale !== 'en-US').map((locale) => [locale, readCatalogue(locale)]),
)
