/*
 * Checks on marked strings where a mention begins and ends around the caret, and where the caret
 * stands after a name is inserted.
 */
import { expect, test } from 'vitest'
import { insertMention, isMentionHandle, mentionAt } from './mention.ts'

/** "|" is the caret. */
const queryAt = (marked: string) => mentionAt(marked.replace('|', ''), marked.indexOf('|'))?.query

test.each([
  ['hi @ok|', 'ok'],
  ['hi @ok|to', 'ok'],
  ['@|', ''],
  ['|@okto', undefined],
  ['me@site|', undefined],
  ['@okto@jun|', 'jun'],
  ['@okto@juno@il|', 'il'],
  ['@@jun|', 'jun'],
  ['(@日本語|', '日本語'],
  ['@okto |', undefined],
  ['@abcdefghijklmnop|', 'abcdefghijklmnop'],
  ['@abcdefghijklmnopq|', undefined],
])('%s mentions %s', (marked, query) => expect(queryAt(marked)).toBe(query))

test.each([
  ['@ok', 'hey @okto_9 |'],
  ['@ok and you', 'hey @okto_9| and you'],
  ['@ok!', 'hey @okto_9 |!'],
])('a name takes the place of %s', (typed, marked) => {
  const { text, caret } = insertMention(`hey ${typed}`, { start: 4, end: 7 }, 'okto_9')
  expect(`${text.slice(0, caret)}|${text.slice(caret)}`).toBe(marked)
})

test('names with other characters cannot be mentioned', () => {
  expect(['okto_9', 'Jürgen-3', 'J. Doe', 'a b', ''].map(isMentionHandle)).toEqual([true, true, false, false, false])
})
