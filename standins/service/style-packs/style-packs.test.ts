/*
 * Runs a whole test service and talks to it over HTTP as three signed-in players. The tests share
 * that service, its stored data and one adjustable clock, so what one test publishes, reports or
 * takes down is still there for the next. They follow templates through the gallery, publishing,
 * saving, copying and moderation, and end with reports on sounds.
 */
import { beforeAll, expect, test } from 'vitest'
import { validateStylePack } from '../../../shared/style-packs/pack.ts'
import type { Session } from '../sign-in-as.ts'
import { runTestService } from '../test-service.ts'
import { sampleStylePacks } from './samples.ts'

const PIXEL = 'R0lGODdhAQABAIAAAP///////ywAAAAAAQABAAACAkQBADs='

let players: Record<'mirelle' | 'brandt' | 'kestrel', Session>
/**
 * Added to the real time by the service's clock. A test raises it to get past a waiting time
 * without sleeping, and it stays raised for the tests after it.
 */
let passedMs = 0

const service = runTestService({ now: () => Date.now() + passedMs })
const { as } = service

beforeAll(async () => {
  players = { mirelle: await as('mirelle'), brandt: await as('brandt'), kestrel: await as('kestrel') }
})

/**
 * Just the parts of a template's answer that these tests look at.
 */
interface Detail {
  packId: string
  sourcePackId?: string
  status: string
  version?: { versionNumber: number; previewStatus: string }
  savedVersionNumber: number | null
  listedVersionNumber: number | null
  previews: { videoUrl?: string; posterUrl?: string }[]
}
/**
 * Returns the status instead of throwing on a refusal, so that tests can check both. The body is
 * read as text first because `JSON.parse` would fail on an empty one.
 */
const ask = async <Answer>(route: string, player?: Session, body?: unknown) => {
  const response = await service.call(route, player, body)
  const text = await response.text()
  return { status: response.status, data: (text ? JSON.parse(text) : undefined) as Answer }
}
/**
 * Keeps the order of the answer, which lets the same helper check sorting.
 */
const namesFor = async (query: string, player?: Session) => {
  const { data } = await ask<{ content: { name: string }[] }>(`GET /api/community/browse/styles?${query}`, player)
  return data.content.map(({ name }) => name)
}

const soundsFor = async (player: Session) => {
  const { data } = await ask<{ items: { id: string }[] }>('GET /api/community-sounds', player)
  return data.items.map(({ id }) => id)
}

/**
 * The id is `shout` in all of these, so a player who publishes twice adds a version to the same
 * template. `more` lands inside the list of elements and has to begin with a comma.
 */
const source = (text: string, more = '') => `id: shout
name: Shout
schemaVersion: 2
elements: [{ id: word, name: Word, type: text, text: { content: '${text}' } }${more}]
triggers: [{ on: { moment: kill }, elementIds: [word] }]
`

/**
 * No content type is set here, because `fetch` has to add the multipart boundary itself.
 */
async function uploadPicture({ access_token }: Session) {
  const body = new FormData()
  body.set('file', new File([Buffer.from(PIXEL, 'base64')], 'dot.gif'))
  const headers = { authorization: `Bearer ${access_token}` }
  const response = await fetch(`${service.url}/api/style-assets`, { method: 'POST', headers, body })
  return ((await response.json()) as { id: string }).id
}

test('every sample template is valid', () => {
  for (const { versions } of sampleStylePacks(Date.now()))
    for (const { definition } of versions) expect(() => validateStylePack(definition)).not.toThrow()
})

// The capitals in NACHT show that case is ignored. Both finds for "clutch" come back in either
// order: by name, and by date, where the latest versions are 1 and 11 days old.
test('the gallery can be searched by words and events, and sorted', async () => {
  expect(await namesFor('search=NACHT')).toEqual(['Nachtwache'])
  expect(await namesFor('search=clutch&sort=ALPHABETICAL')).toEqual(['Ash and black', 'Caster desk'])
  expect(await namesFor('search=clutch&sort=RECENT')).toEqual(['Caster desk', 'Ash and black'])
})

test('a template is published, visible once its previews exist, saved, copied and withdrawn', async () => {
  const { mirelle, brandt } = players
  const pictureId = await uploadPicture(mirelle)
  const picture = `, { id: dot, name: Dot, type: image, assetId: ${pictureId} }`
  const publish = (text: string) =>
    ask<Detail>('POST /api/style-packs', mirelle, { source: source(text, picture), visibility: 'PUBLIC' })
  // This comes before the first real publish, which still succeeds, so a rejected source doesn't
  // start the cooldown.
  const refused = await ask('POST /api/style-packs', mirelle, { source: source('{nonsense}'), visibility: 'PUBLIC' })
  expect(refused).toMatchObject({ status: 400, data: { code: 'STYLE_PACK_REJECTED', path: 'elements.0.text.content' } })

  const { packId } = (await publish('Now!')).data
  // The previews are still pending, and until a version is ready nobody but the owner and
  // reviewers can open the template.
  expect((await ask(`GET /api/style-packs/${packId}`, brandt)).status).toBe(404)
  // Asks as the owner, who can see the unfinished version. The long timeout leaves room for a
  // video to be made.
  await expect
    .poll(async () => (await ask<Detail>(`GET /api/style-packs/${packId}`, mirelle)).data.version?.previewStatus, {
      timeout: 150_000,
    })
    .toBe('READY')
  const { previews } = (await ask<Detail>(`GET /api/style-packs/${packId}`, brandt)).data
  for (const url of [previews[0]?.posterUrl, previews[0]?.videoUrl]) expect((await fetch(url ?? '')).status).toBe(200)
  // The text differs from the first version on purpose. The same source would be refused as
  // unchanged, with 409, before the cooldown is looked at.
  expect(await publish('Again!')).toEqual({ status: 429, data: expect.any(String) })

  const saved = await ask<Detail>(`POST /api/style-packs/${packId}/save`, brandt, {})
  expect(saved.data.savedVersionNumber).toBe(1)
  const fork = await ask<Detail>(`POST /api/style-packs/${packId}/fork`, brandt, {})
  // The save and the copy have to exist before this, as brandt can't open the template afterwards.
  await ask(`PATCH /api/style-packs/${packId}`, mirelle, { visibility: 'PRIVATE' })
  expect((await ask(`GET /api/style-packs/${packId}`, brandt)).status).toBe(404)
  const library = await ask('GET /api/style-packs/library', brandt)
  expect(library.data).toMatchObject({
    own: expect.arrayContaining([
      expect.objectContaining({ packId: fork.data.packId, draftDefinition: expect.objectContaining({ id: 'shout' }) }),
    ]),
    saved: expect.arrayContaining([
      expect.objectContaining({ packId, versionNumber: 1, listedVersionNumber: null, removed: false }),
    ]),
  })
  // The copy keeps its pictures, even though nobody else can get the original any more.
  await ask(`DELETE /api/style-packs/${packId}/save`, brandt)
  // With the save gone, the copy's link to version 1 is the one thing that still holds the
  // picture.
  expect((await ask('POST /api/style-assets/missing', brandt, { ids: [pictureId] })).data).toEqual({ missing: [] })
  // A template made by the player has the same id by chance, and still isn't a copy.
  const own = await ask<Detail>('POST /api/style-packs', brandt, { source: source('Mine!'), visibility: 'PRIVATE' })
  // Publishing looks for a template with the same id among those that have versions, and the copy
  // has none.
  expect(own.data.packId).not.toBe(fork.data.packId)
  expect(own.data).not.toHaveProperty('forkedFrom')
  // Three minutes is more than the cooldown of 120 seconds, so the text that was refused above now
  // becomes version 2.
  passedMs += 3 * 60_000
  expect((await publish('Again!')).data).toMatchObject({ packId, version: { versionNumber: 2 } })
})

test("a template that staff have taken down says so, and can't be saved any more", async () => {
  const { mirelle, brandt, kestrel } = players
  const found = await ask<{ content: { packId: string }[] }>('GET /api/community/browse/styles?search=podium')
  const packId = found.data.content[0]?.packId ?? ''
  const report = { targetType: 'STYLE_PACK', targetId: packId, reportReason: 'SPAM' }
  const { reportId } = (await ask<{ reportId: string }>('POST /api/content-reports', brandt, report)).data
  await ask(`PATCH /api/content-reports/${reportId}`, kestrel, { status: 'RESOLVED', removeContent: true })
  // The sample data has mirelle saving version 3 of this template. Taking it down leaves her save
  // in place, and the page still opens to report the removal.
  expect((await ask<Detail>(`GET /api/style-packs/${packId}`, mirelle)).data).toMatchObject({
    status: 'REMOVED',
    savedVersionNumber: 3,
  })
  expect((await ask(`POST /api/style-packs/${packId}/save`, brandt, {})).status).toBe(404)
  expect(await namesFor('search=podium')).toEqual([])
})

// Calls `fetch` directly to send an idempotency key. Repeating a key gives back the first copy,
// while a new key makes another one.
test('a copy whose answer was lost is not made twice', async () => {
  const { mirelle } = players
  const [found] = (await ask<{ content: { packId: string }[] }>('GET /api/community/browse/styles')).data.content
  const fork = async (key: string) => {
    const headers = { authorization: `Bearer ${mirelle.access_token}`, 'idempotency-key': key }
    const response = await fetch(`${service.url}/api/style-packs/${found?.packId}/fork`, { method: 'POST', headers })
    return ((await response.json()) as Detail).packId
  }
  const first = await fork('a')
  expect(await fork('a')).toBe(first)
  expect(await fork('b')).not.toBe(first)
})

test('a reported sound is no longer offered to the player who has reported it', async () => {
  const { mirelle, brandt } = players
  const before = await soundsFor(mirelle)
  // `Promise.all` keeps the order of its input, so a status can be matched to its sound by index
  // below.
  const statuses = await Promise.all(
    before.map(async (targetId) => {
      const report = { targetType: 'STYLE_SOUND', targetId, reportReason: 'SPAM' }
      return (await ask('POST /api/content-reports', mirelle, report)).status
    }),
  )
  expect(statuses).toContain(201)
  // A 400 marks the sounds that mirelle can't report, which are expected to be her own. They stay
  // on offer to her, and brandt's list doesn't change at all.
  const own = before.filter((_, index) => statuses[index] === 400)
  expect(await soundsFor(mirelle)).toEqual(own)
  expect(await soundsFor(brandt)).toEqual(before)
})
