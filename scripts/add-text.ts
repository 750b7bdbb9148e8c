// Writes one text into the file of each language that is given. `npm run check` names the languages that still lack it.
//
//   npm run text -- pages.tips.title en="Tips" de="Tipps" es="Consejos" fr="Astuces" ja="ヒント" pt="Dicas" zh="提示"
import { existsSync, readFileSync, writeFileSync } from 'node:fs'
import { join } from 'node:path'
import { english, locales, startOf, type Texts } from './loose-ends/catalogue.ts'
import { root } from './loose-ends/sources.ts'

const [key = '', ...given] = process.argv.slice(2)
const names = key.split('.')

const namesInCommon = (other: string) => other.split('.').findIndex((name, place) => name !== names[place])

/** The file that holds the texts with the most similar keys, or a new one if there is none. */
function findSection(): string {
  const possible = [...english].filter(([, { section }]) => key.startsWith(`${startOf(section)}.`))
  const [nearest] = possible.toSorted(([one], [other]) => namesInCommon(other) - namesInCommon(one))
  return nearest?.[1].section ?? names.slice(0, -1).join('.')
}

const withText = (texts: Texts, [name = '', ...inner]: readonly string[], text: string): Texts => ({
  ...texts,
  [name]: inner.length === 0 ? text : withText((texts[name] ?? {}) as Texts, inner, text),
})

const section = english.get(key)?.section ?? findSection()
const place = names.slice(startOf(section).split('.').length)
const texts = given.map((each) => /^([a-z]{2})=([^]+)$/.exec(each) ?? [])
const languages = texts.map(([, language]) => locales.find((locale) => language && locale.startsWith(language)))

if (place.length === 0 || texts.length === 0 || languages.includes(undefined)) {
  console.error('Give a key and its texts, as in: npm run text -- labels.hello en="Hello" de="Hallo"')
  process.exit(1)
}
const other = [...english.keys()].find((each) => each.startsWith(`${key}.`) || key.startsWith(`${each}.`))
if (other) {
  console.error(`There is ${other} already, and no text can stand within another: choose another key than ${key}`)
  process.exit(1)
}
for (const [index, [, , text = '']] of texts.entries()) {
  const file = join(root, 'client', 'i18n', languages[index] ?? '', `${section}.json`)
  const before = existsSync(file) ? (JSON.parse(readFileSync(file, 'utf8')) as Texts) : {}
  writeFileSync(file, `${JSON.stringify(withText(before, place, text), null, 2)}\n`)
}
console.log(`${key} stands in ${section}.json of ${languages.join(', ')}`)
