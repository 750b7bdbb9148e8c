/*
 * Compares each translation with the English catalogue, and the keys used in the client's code
 * with it too. The checks collect what is wrong into a list, so that one run names every case.
 */
import { readdirSync, readFileSync } from 'node:fs'
import { join } from 'node:path'
import { describe, expect, test } from 'vitest'
import { client, type Message, readCatalogue, translations } from './catalogue.ts'

const english = readCatalogue('en-US')
const placesOf = (catalogue: Map<string, Message>) =>
  [...catalogue].map(([key, { section }]) => `${section}: ${key}`).toSorted()
/**
 * Case, order and repeats do not count: `{Name}: {count}, {name}` becomes `{count},{name}`.
 */
const placeholders = (text: string) => [...new Set(text.toLowerCase().match(/\{[a-z]+\}/g))].toSorted().join()
/**
 * Plural forms are separated by a bar with spaces, so `one clip | many clips` has two.
 */
const forms = (text: string) => text.split(' | ').length

describe.each(translations)('%s', (locale) => {
  const translated = readCatalogue(locale)

  test('has the English keys, in the same files', () => {
    expect(placesOf(translated)).toEqual(placesOf(english))
  })

  test('keeps placeholders and plural forms', () => {
    // Chinese and Japanese do not change a word for a number; one form may serve for all.
    const mayMerge = locale === 'zh-CN' || locale === 'ja-JP'
    const wrong = [...translated].filter(([key, { text }]) => {
      // A key without English text is compared with an empty one.
      const original = english.get(key)?.text ?? ''
      const sameForms = forms(text) === forms(original) || (mayMerge && forms(text) === 1)
      return !sameForms || placeholders(text) !== placeholders(original) || (text === '') !== (original === '')
    })
    expect(wrong).toEqual([])
  })
})

test('every text that the code asks for exists', () => {
  const sources = readdirSync(client, { recursive: true, encoding: 'utf8' }).filter(
    (path) => /\.(vue|ts)$/.test(path) && !path.endsWith('.test.ts'),
  )
  const missing = sources.flatMap((path) => {
    const code = readFileSync(join(client, path), 'utf8')
    // Finds only keys written out in single quotes, or in `keypath`; a key put together at run
    // time is not seen. The first group holds the key of a call, the second that of `keypath`.
    const asked = [...code.matchAll(/(?:\bt|\$t|\bte|appTranslate)\(\s*'([\w.-]+)'|keypath="([\w.-]+)"/g)]
    return asked
      .map((match) => match[1] ?? match[2] ?? '')
      .filter((key) => !english.has(key))
      .map((key) => `${path}: ${key}`)
  })
  expect(missing).toEqual([])
})
