/*
 * Checks how long texts are shortened, at the limit and beyond it.
 */
import { expect, test } from 'vitest'
import { fewLines } from './few-lines.ts'

const numbered = (count: number) => Array.from({ length: count }, (_, index) => `${index + 1}`)

// In the last case, 32 lines exceed the limit of 30: 29 stay, and the other three share the
// thirtieth.
test.each([
  ['paragraphs stay', 'One\n\nTwo\nThree', 'One\n\nTwo\nThree'],
  ['empty lines shrink to one', `Top${'\n \u200B\n'.repeat(900)}End`, 'Top\n\nEnd'],
  ['thirty lines stay', numbered(30).join('\n'), numbered(30).join('\n')],
  ['from the thirtieth on they become one', numbered(32).join('\n'), `${numbered(29).join('\n')}\n30 31 32`],
])('%s', (_, text, shown) => {
  expect(fewLines(text)).toBe(shown)
})
