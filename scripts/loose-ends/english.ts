/*
 * Searches the templates of the client's Vue files for fixed words, and reports those that the
 * catalogue translates or that read like an English phrase. The set of translated texts is built
 * once, on loading.
 */
import { english, translations } from './catalogue.ts'
import { programCode } from './sources.ts'

const FOR_DEVELOPERS = 'client/features/gallery/'
const german = translations.get('de-DE')
/** Texts that other languages say differently, unlike names. */
const translated = new Set([...english].flatMap(([key, { text }]) => (german?.get(key)?.text === text ? [] : [text])))

const isEnglish = (words: string) => translated.has(words) || /^[A-Z][a-z]*,? [a-z]/.test(words)

/**
 * Quoted values are removed before the contents are read, since a `>` inside one, as in `v-if="a >
 * b"`, would look like the end of a tag.
 */
function wordsOf(page: string): string[] {
  const [, template = ''] = /<template>([^]*)<\/template>/.exec(page) ?? []
  const fixed = template.replaceAll(/<!--[^]*?-->|\{\{[^]*?\}\}/g, '')
  const attributes = fixed.matchAll(/\s(?:alt|aria-label|hint|label|placeholder|text|title)="([^"]+)"/g)
  const contents = fixed.replaceAll(/"[^"]*"/g, '').matchAll(/>([^<>]+)</g)
  return [...attributes, ...contents].map(([, words = '']) => words.trim())
}

/** Finds words that stand in a page itself, and so appear in English to everybody. */
export const looseEnglish = () =>
  programCode('client')
    .filter(([path]) => path.endsWith('.vue') && !path.startsWith(FOR_DEVELOPERS))
    .flatMap(([path, page]) =>
      wordsOf(page)
        .filter(isEnglish)
        .map((words) => `${path} shows "${words}" in English to everybody: make it a text, with npm run text`),
    )
