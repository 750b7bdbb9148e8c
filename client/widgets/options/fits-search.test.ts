/*
 * Checks that word order, accents and character width don't matter, while ケ and ゲ stay different
 * letters.
 */
import { expect, test } from 'vitest'
import { fitsSearch } from './fits-search.ts'

test.each([
  ['sebastian san', 'San Sebastián', true],
  ['ｹﾞｰﾑ', 'ゲームセンター', true],
  ['ゲーム', 'ｹﾞｰﾑｾﾝﾀｰ', true],
  ['ＡＢＣ', 'abc', true],
  ['ケーム', 'ゲーム', false],
  ['ー', 'Valorant', false],
])('"%s" finds "%s": %s', (search, text, isFound) => {
  expect(fitsSearch(search)(text)).toBe(isFound)
})
