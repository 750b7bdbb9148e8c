import { expect, test } from 'vitest'
import { createProgramOpener } from './open-address.ts'

test.each([
  ['true', true],
  ['false', false],
  ['a-program-that-is-not-there', false],
])('an address handed to “%s” has been opened: %s', async (program, isOpened) => {
  expect(await createProgramOpener(program)('https://kestova.example/')).toBe(isOpened)
})
