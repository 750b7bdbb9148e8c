/*
 * Runs `ask` against a faked service, to check what it makes of empty or lacking answers and what
 * it sends of a picture.
 */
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
  // The answer is a record, but without the `code` that `NAME` is asked for.
  fakeService({ [NAME]: { holderDisplayName: 'Mirelle' } })
  await expect(lookUp()).rejects.toThrow('lacks what is needed')
})

test('a picture goes out without what it notes beside its pixels', async () => {
  const route = 'POST /api/descriptions/images'
  const { calls } = fakeService({ [route]: ['address'] })
  const gif = atob('R0lGODlhAQABAIAAAAAAAP///yH5BAEAAAAALAAAAAABAAEAAAIBRAA7')
  // The coordinates are appended behind the end of a complete GIF, so exactly `gif.length` bytes
  // may remain.
  const bytes = Uint8Array.from(`${gif}N 52.5200 E 13.4050`, (each) => each.charCodeAt(0))
  // Only the form that went out is looked at, so a failure over the answer is swallowed.
  await ask(route, { form: { file: new File([bytes], 'home.gif', { type: 'image/gif' }) } }, { needs: '' }).catch(
    () => {},
  )
  const form = calls[0]?.body as FormData
  const sent = form.get('file') as File
  expect([sent.name, sent.size]).toEqual(['home.gif', gif.length])
})
