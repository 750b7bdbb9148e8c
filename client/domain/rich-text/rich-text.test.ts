/*
 * Checks how a text is split, with each segment written as its sign and value.
 */
import { expect, test } from 'vitest'
import { buildRichTextSegments } from './rich-text.ts'

const people = (...names: string[]) => names.map((displayName) => ({ displayName, userId: displayName }))

const signs = { text: '', hashtag: '#', mention: '@' }

// "-" belongs to a name but not to a hashtag, so "#gg-wp" ends after "gg". Of two people whose
// names differ only in case, the later one is taken.
test.each<[text: string, names: string[], segments: string[]]>([
  ['Hello @fox!', ['Fox'], ['Hello ', '@Fox', '!']],
  ['@owl and @ nobody', [], ['@owl and @ nobody']],
  ['me@fox.gg', ['fox'], ['me@fox.gg']],
  ['@fox@owl', ['fox', 'owl'], ['@fox', '@owl']],
  ['@fox@owl', ['owl'], ['@fox', '@owl']],
  ['a#b ##go #', [], ['a', '#b', ' #', '#go', ' #']],
  ['#gg-wp @gg-wp', ['gg-wp'], ['#gg', '-wp ', '@gg-wp']],
  ['#Café2', [], ['#Café2']],
  ['@FOX', ['Fox', 'fox'], ['@fox']],
  ['', [], []],
])('the parts of "%s"', (text, names, segments) => {
  expect(buildRichTextSegments(text, people(...names)).map(({ type, value }) => signs[type] + value)).toEqual(segments)
})
