/*
 * Checks the catalogue from two sides, with English as the reference. Keys that the client's code
 * uses must exist in English, and the translations must have the same keys as English, with
 * matching placeholders, plural forms and section. Client code is searched by regular expressions,
 * so a key put together at run time is checked by its fixed beginning at most.
 */
import { english, translations, type Message } from './catalogue.ts'
import { programCode } from './sources.ts'

/**
 * Order, case and repeats don't matter: `{count} of {Total}, {count}` gives `{count} {total}`, and
 * a text without placeholders gives an empty string.
 */
const placeholders = (text: string) => [...new Set(text.toLowerCase().match(/\{[a-z]+\}/g))].toSorted().join(' ')
const forms = (text: string) => text.split(' | ').length
const MISSING = 'is missing'
/** These languages have no plural forms, so one text may serve for all numbers. */
const MAY_MERGE = new Set(['zh-CN', 'ja-JP'])

/**
 * Returns the first fault alone, so the order counts: an empty translation is reported as missing,
 * not for its placeholders. It passes where English is empty, too.
 */
function faultOf(locale: string, original: Message, translated: Message | undefined): string | undefined {
  const [text, other] = [original.text, translated?.text ?? '']
  const hasForms = forms(other) === forms(text) || (MAY_MERGE.has(locale) && forms(other) === 1)
  if (!translated || (other === '' && text !== '')) return MISSING
  if (translated.section !== original.section) return `stands in another file than ${original.section}.json`
  const needed = placeholders(text)
  if (placeholders(other) !== needed)
    return needed ? `needs the placeholders ${needed}, and no others,` : 'must have no placeholders'
  return hasForms ? undefined : `needs ${forms(text)} plural forms, separated by " | ",`
}

function* untranslated() {
  for (const [key, original] of english) {
    const faults = [...translations].map(([locale, texts]) => ({
      locale,
      fault: faultOf(locale, original, texts.get(key)),
    }))
    // Languages that share a fault share one line. The set also holds `undefined` for those
    // without a fault, which the check below drops.
    for (const fault of new Set(faults.map((each) => each.fault))) {
      const found = faults.filter((each) => each.fault === fault).map(({ locale }) => locale)
      const remedy = `npm run text -- ${key} ${found.map((locale) => `${locale.slice(0, 2)}="…"`).join(' ')}`
      if (fault) yield `${key} ${fault} in ${found.join(', ')}${fault === MISSING ? `: ${remedy}` : ''}`
    }
  }
}

function* notInEnglish() {
  for (const [locale, texts] of translations)
    for (const key of texts.keys()) if (!english.has(key)) yield `${key} stands in ${locale}, but is missing in en-US`
}

const groupOf = (key: string) => key.split('.').slice(0, 2).join('.')
const groups = new Set([...english.keys()].map(groupOf))
/**
 * The beginning of a key passes too, as code may add the rest. The added dot keeps `pages.tip`
 * from passing because of `pages.tips.title`.
 */
const isNamed = (key: string) => english.has(key) || [...english.keys()].some((each) => each.startsWith(`${key}.`))

/** Finds texts that code shows, or passes to a component that does, but that don't exist. */
function* unknown() {
  for (const [path, code] of programCode('client')) {
    const shown = [...code.matchAll(/(?:\bt|\$t|\bte|appTranslate)\(\s*'([\w.-]+)'|keypath="([\w.-]+)"/g)]
    // Other quoted strings with dots, such as file names, are ignored unless their first two parts
    // begin a known key.
    const handedOn = [...code.matchAll(/'([\w-]+(?:\.[\w-]+)+)'/g)].filter(([, key = '']) => groups.has(groupOf(key)))
    const keys = new Set([...shown, ...handedOn].map(([, key, keypath]) => key ?? keypath ?? ''))
    for (const key of keys) if (!isNamed(key)) yield `${key} is missing in every language: ${path} shows it`
    for (const [, start = ''] of code.matchAll(/\bt\(\s*`([\w-]+\.[\w.-]*)\$\{/g))
      if (![...english.keys()].some((key) => key.startsWith(start)))
        yield `No text begins with ${start}, as ${path} expects`
  }
}

/**
 * Captures the name, the parameter and the fixed beginning; `\2` demands that the same parameter
 * ends the key.
 */
const SHORT_FORM = /\bconst (\w+) = \((\w+): string\b[^\n]*\) =>\s*t\(\s*`([\w.-]+\.)\$\{\2\}`/g

/** Finds the same behind a file's own short form, such as `word('title')` for `t('pages.tips.title')`. */
function* unknownEnds() {
  for (const [path, code] of programCode('client')) {
    const shortForms = [...code.matchAll(SHORT_FORM)]
    for (const [, name = ''] of shortForms) {
      // One file may define a name several times. The search can't tell which one a call means, so
      // a text under one of the beginnings is enough.
      const starts = shortForms.filter(([, other]) => other === name).map(([, , , start = '']) => start)
      // The lookbehind keeps `keyword('…')` and `x.word('…')` from counting as calls of `word`.
      for (const [, end = ''] of code.matchAll(new RegExp(`(?<![.\\w])${name}\\(\\s*'([\\w.-]+)'`, 'g')))
        if (!starts.some((start) => english.has(start + end)))
          yield `${starts[0]}${end} is missing in every language: ${path} shows it`
    }
  }
}

/** Finds texts that are missing, in some languages or in all. */
export const looseTexts = () => [...unknown(), ...unknownEnds(), ...untranslated(), ...notInEnglish()]
