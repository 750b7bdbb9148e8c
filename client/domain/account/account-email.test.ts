import { expect, test } from 'vitest'
import { isValidAccountEmail } from './account-email.ts'

test.each([
  ['late@bus.example', true],
  ['late@night.bus.example', true],
  ['late bus@mail.example', false],
  ['late@bus', false],
  ['late@.example', false],
  ['late@bus.', false],
  ['late@bus@mail.example', false],
])('%s as an address: %s', (address, isValid) => {
  expect(isValidAccountEmail(address)).toBe(isValid)
})

test('an address has at most 320 characters', () => {
  const longest = 'late@bus.example'.padStart(320, 'a')
  expect([longest, `a${longest}`].map(isValidAccountEmail)).toEqual([true, false])
})
