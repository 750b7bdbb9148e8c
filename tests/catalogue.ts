/*
 * Reads the client's texts from JSON files and flattens them into one map for each locale, from a
 * dotted key to the text and the file it came from.
 */
import { readdirSync, readFileSync } from 'node:fs'
import { join } from 'node:path'

export const client = join(import.meta.dirname, '..', 'client')
const folder = join(client, 'i18n')

type Texts = string | { [name: string]: Texts }

export interface Message {
  text: string
  /** The name of the file with this text, such as `first/labels` or `pages.captures`. */
  section: string
}

/**
 * With the key `pages`, the texts `{ a: { b: 'Hi' } }` give the pair `pages.a.b` and `Hi`.
 */
function* messages(texts: Texts, key: string): Generator<[string, string]> {
  if (typeof texts === 'string') yield [key, texts]
  else for (const [name, each] of Object.entries(texts)) yield* messages(each, `${key}.${name}`)
}

export const translations = readdirSync(folder).filter((name) => /^[a-z]{2}-[A-Z]{2}$/.test(name) && name !== 'en-US')

export function readCatalogue(locale: string): Map<string, Message> {
  const files = readdirSync(join(folder, locale), { recursive: true, encoding: 'utf8' })
  const sections = files.filter((file) => file.endsWith('.json')).map((file) => file.slice(0, -'.json'.length))
  return new Map(
    sections.flatMap((section) => {
      const texts = JSON.parse(readFileSync(join(folder, locale, `${section}.json`), 'utf8')) as Texts
      // The folder `first/` is left out of the key but kept in the section: `ok` in `first/labels`
      // gets the key `labels.ok`.
      return [...messages(texts, section.replace('first/', ''))].map(([key, text]) => [key, { text, section }])
    }),
  )
}
