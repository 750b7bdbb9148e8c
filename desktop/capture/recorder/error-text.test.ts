/*
 * Pins how a message, its inner cause and its code are joined, without repeating what the message
 * already says.
 */
import { expect, test } from 'vitest'
import { errorText } from './error-text.ts'

test.each([
  [Object.assign(new Error('refused'), { codeStr: 'Busy', internalError: 'gpu' }), 'refused: gpu (Busy)'],
  [Object.assign(new Error('Busy now'), { codeStr: 'Busy', internalError: new Error('Busy now') }), 'Busy now'],
  ['text', 'text'],
  [undefined, 'unknown error'],
])('the text of an error, case %#', (error, text) => {
  expect(errorText(error)).toBe(text)
})
