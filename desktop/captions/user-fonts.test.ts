/*
 * Checks the local font copies against a signed-in test service: upload, listing, removal, wrong
 * digests and refused uploads. The service is reset before each test, but the player's folder is
 * made once for all of them, so copies that one test leaves on disk are still there for the next.
 */
import { readdirSync } from 'node:fs'
import { join } from 'node:path'
import { afterAll, beforeAll, beforeEach, expect, test } from 'vitest'
import { startSignedInService, type SignedInService } from '../../tests/signed-in-service.ts'
import { callThrough, type ServiceApi } from '../service/service-api.ts'
import { createPlayer } from '../library/test/library-fixture.ts'
import { createUserFonts } from './user-fonts.ts'

const player = createPlayer()
let cloud: SignedInService
beforeAll(async () => (cloud = await startSignedInService()))
beforeEach(() => cloud.reset())
afterAll(async () => {
  await cloud.stop()
  player.remove()
})

/** A font that holds nothing but its name. */
function font(family: string) {
  // One `name` table with one record: 6 bytes of header and 12 of record, so the text starts at
  // byte 18.
  const name = Buffer.alloc(18)
  name.writeUInt16BE(1, 2)
  name.writeUInt16BE(18, 4)
  name.writeUInt16BE(1, 6) // a name in one-byte letters
  name.writeUInt16BE(1, 12) // the family's
  name.writeUInt16BE(family.length, 14)
  // A 12-byte file header and one 16-byte table entry, so the table follows at byte 28. For
  // "Arcade" its length is 18 + 6 = 24.
  const header = Buffer.alloc(28)
  header.writeUInt32BE(0x00010000, 0)
  header.writeUInt16BE(1, 4)
  header.write('name', 12)
  header.writeUInt32BE(28, 20)
  header.writeUInt32BE(18 + family.length, 24)
  return Buffer.concat([header, name, Buffer.from(family)])
}

const fontsOf = (api: ServiceApi) => createUserFonts({ userData: player.at('userData'), api })
const files = () => readdirSync(join(player.at('userData'), 'user-fonts')).toSorted()

test('uploaded fonts have a copy here for as long as the service has them', async () => {
  const fonts = fontsOf(cloud.api)
  const add = (family: string, fileName: string) => fonts.add({ bytes: font(family), fileName, licensed: true })
  // The `.OTF` upload must be stored as `.otf`, because endings are compared in lower case.
  expect([await add('Arcade', 'arcade.OTF'), await add('Neon', 'neon.ttf')]).toEqual([{ ok: true }, { ok: true }])
  const [arcade, neon] = fonts.list()
  expect(fonts.list()).toMatchObject([{ familyName: 'Arcade' }, { familyName: 'Neon' }])
  expect(files()).toEqual([`${arcade?.id}.otf`, `${neon?.id}.ttf`, 'catalog.json'].toSorted())

  expect(await fonts.remove(arcade?.id ?? '')).toBe(true)
  expect(files()).toEqual([`${neon?.id}.ttf`, 'catalog.json'].toSorted())
  // Neon's file and catalogue entry are still on disk here; being signed out is enough to hide
  // them.
  expect(fontsOf({ ...cloud.api, isSignedIn: () => false }).list()).toEqual([])
})

test('a font whose bytes are not the ones that were uploaded is left out', async () => {
  const record = { id: 'a-1', familyName: 'Other', sha256: '0'.repeat(64), originalFilename: 'a.ttf' }
  // Each record fails at its own check: `a-1` is downloaded and does not match its digest, while
  // `../a` is turned down for its id before any download.
  const fonts = fontsOf({
    ...cloud.api,
    call: callThrough(async () => ({ ok: true, status: 200, body: [record, { ...record, id: '../a' }] })),
    file: async () => new Response('other bytes'),
  })
  expect(await fonts.sync()).toEqual([])
  // Neon's copy from the test above is gone too, since a sync prunes what its new catalogue does
  // not name.
  expect(files()).toEqual(['catalog.json'])
})

// A known code wins over the status, a known status decides when there is no code, and 500 is in
// neither table.
test.each([
  [413, 'LIMIT_REACHED', 'limit'],
  [413, undefined, 'too-large'],
  [422, 'EMPTY', 'unreadable'],
  [500, undefined, 'failed'],
])('a refusal with status %s and code %s is "%s"', async (status, code, reason) => {
  await cloud.disturb('POST /api/fonts', { status, body: { code } })
  const added = await fontsOf(cloud.api).add({ bytes: font('Any'), fileName: 'any.ttf', licensed: true })
  expect(added).toEqual({ ok: false, reason })
})
