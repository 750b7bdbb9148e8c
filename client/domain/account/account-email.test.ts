import { expect, test, vi } from 'vitest'
import { fakeService } from '../../test/fakes.ts'
import { confirmEmail, isValidAccountEmail } from './account-email.ts'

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

test('a link that was used up though its answer got lost has done its work', async () => {
  const CONFIRM = 'POST /api/users/email/confirm'
  const { answers } = fakeService({
    [CONFIRM]() {
      answers[CONFIRM] = 404
      return 504
    },
  })
  vi.spyOn(console, 'error').mockImplementation(() => {})
  expect([await confirmEmail('once'), await confirmEmail('unknown')]).toEqual(['confirmed', 'invalid'])
})

test('an address has at most 320 characters', () => {
  const longest = 'late@bus.example'.padStart(320, 'a')
  expect([longest, `a${longest}`].map(isValidAccountEmail)).toEqual([true, false])
})
