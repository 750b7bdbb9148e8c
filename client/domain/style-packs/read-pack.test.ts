/*
 * Reads the same template twice, with the picture service failing the first time and answering the
 * second.
 */
import { expect, test, vi } from 'vitest'
import { fakeBridge, fakeService } from '../../test/fakes.ts'
import { readPack } from './read-pack.ts'

const PICTURE = '0b0f1a52-3c1e-4c58-9d0a-1f2e3d4c5b6a'
const source = `
id: mine
name: Mine
schemaVersion: 2
elements: [{ id: logo, name: Logo, type: image, assetId: ${PICTURE} }]
triggers: [{ on: { wholeClip: true }, elementIds: [logo] }]
`

test('a template whose pictures could not be had is not kept without them', async () => {
  vi.spyOn(console, 'warn').mockReturnValue()
  fakeBridge({ stylePacks: { get: async () => ({ ok: true, source }) } })
  const { answers } = fakeService({ 'POST /api/style-assets/resolve': 503 })
  const pack = { id: 'mine', updatedAtMs: 1 }
  // Both reads pass the same `updatedAtMs`, so a remembered first result would come back with its
  // empty `assetUrls`.
  const before = await readPack(pack)
  answers['POST /api/style-assets/resolve'] = { urls: { [PICTURE]: '/logo.png' } }
  expect([before.assetUrls, (await readPack(pack)).assetUrls]).toEqual([{}, { [PICTURE]: '/logo.png' }])
})
