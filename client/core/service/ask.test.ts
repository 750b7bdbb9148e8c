import { expect, test } from 'vitest'
import { fakeService } from '../../test/fakes.ts'
import { ask } from './ask.ts'

const NAME = 'GET /api/signup-codes/lookup'
const lookUp = () => ask(NAME, {}, { needs: { nothingOr: { code: '' } } })

test.each([
  ['an empty answer', 204],
  ['null', () => null as unknown as object],
])('where nothing may come, %s is nothing', async (_what, answer) => {
  fakeService({ [NAME]: answer })
  expect(await lookUp()).toBeUndefined()
})

test('an answer that lacks what is needed of it fails the call', async () => {
  fakeService({ [NAME]: { holderDisplayName: 'Mirelle' } })
  await expect(lookUp()).rejects.toThrow('lacks what is needed')
})
