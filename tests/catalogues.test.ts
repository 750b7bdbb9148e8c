import { readdirSync, readFileSync } from 'node:fs'
import { join } from 'node:path'
import { describe, expect, test } from 'vitest'

const project = join(import.meta.dirname, '..')
const folder = join(project, 'client', 'i18n')

type Texts = string | { [name: string]: Texts }

function* messages(texts: Texts, key: string): Generator<[string, string]> {
  if (typeof texts === 'string') yield [key, texts]
  else for (const [name, each] of Object.entries(texts)) yield* messages(each, key ? `${key}.${name}` : name)
}

function readCatalogue(locale: string): Map<string, string> {
  const files = readdirSync(join(folder, locale)).filter((file) => file.endsWith('.json'))
  return new Map(
    files.flatMap((file) => [
      ...messages(
        JSON.parse(readFileSync(join(folder, locale, file), 'utf8')) as Texts,
        file.slice(0, -'.json'.length),
      ),
    ]),
  )
}

const translations = readdirSync(folder).filter((name) => /^[a-z]{2}-[A-Z]{2}$/.test(name) && name !== 'en-US')
const english = readCatalogue('en-US')
const placeholders = (text: string) => [...new Set(text.toLowerCase().match(/\{[a-z]+\}/g))].toSorted().join()
const forms = (text: string) => text.split(' | ').length

describe.each(translations)('%s', (locale) => {
  const translated = readCatalogue(locale)

  test('has the English keys', () => {
    expect([...english.keys()].filter((key) => !translated.has(key))).toEqual([])
    expect([...translated.keys()].filter((key) => !english.has(key))).toEqual([])
  })

  test('keeps placeholders and plural forms', () => {
    // Chinese and Japanese do not change a word for a number; one form may serve for all.
    const mayMerge = locale === 'zh-CN' || locale === 'ja-JP'
    const wrong = [...translated].filter(([key, text]) => {
      const original = english.get(key) ?? ''
      const sameForms = forms(text) === forms(original) || (mayMerge && forms(text) === 1)
      return !sameForms || placeholders(text) !== placeholders(original) || (text === '') !== (original === '')
    })
    expect(wrong).toEqual([])
  })
})

test('every text that the code asks for exists', () => {
  const sources = readdirSync(join(project, 'client'), { recursive: true, encoding: 'utf8' }).filter(
    (path) => /\.(vue|ts)$/.test(path) && !path.endsWith('.test.ts'),
  )
  const missing = sources.flatMap((path) => {
    const code = readFileSync(join(project, 'client', path), 'utf8')
    const asked = [...code.matchAll(/(?:\bt|\$t|\bte|appTranslate)\(\s*'([\w.-]+)'|keypath="([\w.-]+)"/g)]
    return asked
      .map((match) => match[1] ?? match[2] ?? '')
      .filter((key) => !english.has(key))
      .map((key) => `${path}: ${key}`)
  })
  expect(missing).toEqual([])
})
