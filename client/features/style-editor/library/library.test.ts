/*
 * Tests the player's pictures and sounds, and the lookup of pictures in a template, against a fake
 * service that maps a method and path to an answer. The tables cover the limits for uploads and
 * the answers to a deletion. Where it matters, the tests also check how many requests were made
 * and what the lists contain afterwards, because a refused file must not reach the service.
 */
import { beforeEach, expect, test, vi } from 'vitest'
import { validateStylePack } from '../../../../shared/style-packs/pack.ts'
import { fakeService } from '../../../test/fakes.ts'
import { inSetup } from '../../../test/in-setup.ts'
import { usePackPictures } from './use-pack-pictures.ts'
import { useStyleImages } from './use-style-images.ts'
import { useStyleSounds } from './use-style-sounds.ts'

const MB = 2 ** 20
const fileOf = (name: string, type: string, size: number) => new File([new Uint8Array(size)], name, { type })
const many = (count: number) => Array.from({ length: count }, (_, index) => ({ id: `known-${index}` }))

// `void` keeps the spy from being returned, since Vitest would call a function returned by this
// hook as its cleanup.
beforeEach(() => void vi.spyOn(console, 'warn').mockReturnValue())

// Exactly 1 MB is accepted and one byte more is not. Beside 49 pictures there is room for one
// more, beside 50 there isn't.
test.each([
  ['a.png', 'image/png', MB, 49, 'ok'],
  ['a.png', 'image/png', MB + 1, 49, 'too-large'],
  ['a.png', 'image/png', 10, 50, 'limit'],
  ['a.svg', 'image/svg+xml', 10, 0, 'unsupported'],
])('a picture %s (%s, %i bytes) beside %i others', async (name, type, size, count, outcome) => {
  const service = fakeService({
    'GET /api/style-assets': many(count),
    'POST /api/style-assets': { id: 'new' },
  })
  const images = useStyleImages()
  // Two loads at the same time must share a single request, which the number of calls below
  // confirms.
  await Promise.all([images.load(), images.load()])
  const answer = await images.upload(fileOf(name, type, size))
  expect(answer.ok ? 'ok' : answer.problem).toBe(outcome)
  // An accepted picture makes two calls, the list and the upload. A refused one only leaves the
  // call for the list.
  expect([images.assets.length, service.calls.length]).toEqual(outcome === 'ok' ? [count + 1, 2] : [count, 1])
})

// A 404 counts as success, because the picture is gone either way. After the other errors it stays
// in the list.
test.each([
  [204, 'ok', 0],
  [404, 'ok', 0],
  [409, 'in-use', 1],
  [500, 'failed', 1],
])('a picture whose deletion is answered with %i', async (status, outcome, left) => {
  fakeService({ 'GET /api/style-assets': [{ id: 'a' }], 'DELETE /api/style-assets/a': status })
  const images = useStyleImages()
  await images.load()
  expect([await images.remove('a'), images.assets.length]).toEqual([outcome, left])
})

test('a copied template shows the pictures of its first author, and only lacks deleted ones', async () => {
  // Each digit becomes an id in the form of a UUID, such as 11111111-1111-4111-8111-111111111111.
  const [own, others, gone] = ['1', '2', '3'].map((digit) => `${digit.repeat(8)}-1111-4111-8111-111111111111`)
  fakeService({
    'GET /api/style-assets': [{ id: own, url: '/own.png' }],
    'POST /api/style-assets/resolve': { urls: { [`${others}`]: '/others.png' } },
  })
  const elements = [own, others, gone].map((assetId, at) => ({ id: `e-${at}`, name: 'A', type: 'image', assetId }))
  const triggers = [{ on: { wholeClip: true }, elementIds: elements.map(({ id }) => id) }]
  const pack = validateStylePack({ id: 'a', name: 'A', schemaVersion: 2, elements, triggers })
  const images = useStyleImages()
  const pictures = inSetup(() => usePackPictures(() => pack, images))
  await images.load()
  // The addresses of other players' pictures come from a second request, so the result has to be
  // waited for. The third id is in neither answer and therefore counts as missing.
  await vi.waitFor(() => expect(pictures.isMissing(`${gone}`)).toBe(true))
  expect(pictures.urls).toEqual({ [`${own}`]: '/own.png', [`${others}`]: '/others.png' })
})

// The length has a small tolerance: 30.04 seconds pass and 30.1 don't. An unknown length is
// accepted, and so is a file without a type if its ending fits, even in capitals.
test.each([
  ['horn.WAV', '', 30.04, 'ok'],
  ['horn.wav', 'audio/wav', 30.1, 'too-long'],
  ['horn.wav', 'audio/wav', undefined, 'ok'],
  ['horn.txt', 'text/plain', 1, 'unsupported'],
])('a sound %s (%s) of %s seconds', async (name, type, sec, outcome) => {
  fakeService({ 'POST /api/style-assets/sounds': { id: 'new', originalFilename: name } })
  // The length is passed in, so the empty test files never have to be decoded as audio.
  const sounds = useStyleSounds({ lengthOf: async () => sec })
  const answer = await sounds.upload(fileOf(name, type, 10))
  expect(answer.ok ? 'ok' : answer.problem).toBe(outcome)
  expect(sounds.own.map((sound) => sound.name)).toEqual(answer.ok ? [name] : [])
})

test('a shared sound is uploaded with the name that its owner has chosen', async () => {
  const service = fakeService({ 'POST /api/style-assets/sounds': { id: 'new', originalFilename: 'Horn 2.0.wav' } })
  // The chosen name contains a dot itself, so this also checks that `.0` isn't taken for the
  // file's ending.
  await useStyleSounds({ lengthOf: async () => 1 }).upload(fileOf('Voicemail from Mum.wav', '', 10), 'Horn 2.0')
  const form = service.calls[0]?.body as FormData
  expect([form.get('shared'), (form.get('file') as File).name]).toEqual(['true', 'Horn 2.0.wav'])
})
