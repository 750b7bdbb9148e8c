/*
 * Runs cloud downloads from end to end: one library uploads a small film to a test service, then a
 * library on an empty machine, under the same account or a friend's, fetches it. The service and
 * the two sample films serve the whole run, so the service is reset before each test. Libraries
 * get a folder of their own through `open`, which also registers them to be stopped and removed
 * afterwards. Most checks look at the files and manifests that a download leaves behind, not only
 * at its answer.
 */
import { copyFileSync, existsSync, mkdirSync, readFileSync, rmSync } from 'node:fs'
import { dirname } from 'node:path'
import { afterAll, afterEach, beforeAll, beforeEach, expect, test } from 'vitest'
import { startSignedInService, type SignedInService } from '../../../tests/signed-in-service.ts'
import type { ServiceApi } from '../../service/service-api.ts'
import type { ClipLibrary, ClipLibraryOptions } from '../clip-library.ts'
import { createPlayer, filesBelow, makeClip, type Player } from '../test/library-fixture.ts'
import { createCloudRecords } from './cloud-records.ts'
import { edits } from '../test/sample-edits.ts'

const NAME = 'kestova-clip-1700000000000.mp4'
const samples = createPlayer()
/**
 * `splice(0)` empties this list after each test, so no test cleans up the libraries of an earlier
 * one.
 */
const opened: { player: Player; library: ClipLibrary }[] = []
let cloud: SignedInService

beforeAll(async () => {
  cloud = await startSignedInService()
  await Promise.all([makeClip(samples.at('clip.mp4')), makeClip(samples.at('burned.mp4'), { seconds: 1 })])
})
beforeEach(() => cloud.reset())
afterEach(async () => {
  for (const { player, library } of opened.splice(0)) {
    // The library stops before its folder goes, so that it does not work on files that are being
    // removed.
    await library.stop()
    player.remove()
  }
})
afterAll(async () => {
  await cloud.stop()
  samples.remove()
})

/** A machine with nothing on it yet. */
async function open(service: ServiceApi = cloud.api, options: Partial<ClipLibraryOptions> = {}) {
  const player = createPlayer()
  const library = player.open({ service, ...options })
  // Registered before the start, so that a library whose start fails is cleaned up as well.
  opened.push({ player, library })
  await library.start()
  return { player, library }
}

function put(sample: string, path: string) {
  mkdirSync(dirname(path), { recursive: true })
  copyFileSync(samples.at(sample), path)
}

/**
 * Sending is left to the caller, who can first add a camera or change the title. The colon in the
 * title must not reach a file name.
 */
async function upload({ player, library }: Awaited<ReturnType<typeof open>>) {
  put('clip.mp4', player.clip(NAME))
  await library.scan()
  const id = library.getClips()[0]?.id ?? ''
  await library.setClipTitle(id, 'Nice: one')
  return { id, send: async () => (await library.transfers.uploadClipToCloud(id)).cloudClipId ?? '' }
}

test('a clip comes to another machine with its camera, and the camera can be taken out there', async () => {
  const first = await open()
  const { send } = await upload(first)
  const { cameraTracks, manifests } = first.player.records
  const filePath = first.player.clip(NAME)
  const track = cameraTracks.pathFor(filePath)
  put('burned.mp4', track)
  const manifest = await manifests.seed(filePath, { capturedAt: '2026-01-02T03:04:05.000Z', durationSec: 2 })
  if (!manifest) throw new Error('no manifest')
  // The manifest names the camera's file by its path on this machine, which means nothing on the
  // second one.
  await manifests.write(filePath, { ...manifest, tracks: { facecam: { file: track, offsetSec: 0.5 } } })
  put('burned.mp4', first.player.at('burned.mp4'))
  // From here on the clip's film is `burned.mp4`, and `clip.mp4` is its kept original. The
  // comparisons of bytes below tell the two apart.
  await edits.cameraBurn.run(first.library, first.library.getClips()[0] ?? never(), first.player)
  const cloudClipId = await send()

  const { player, library } = await open()
  // Without its camera it does not come at all.
  await cloud.disturb('GET /api/cloud-clips/:cloudClipId/companions', { status: 503 })
  expect(await library.transfers.downloadCloudClips([cloudClipId])).toMatchObject([{ ok: false }])
  expect(filesBelow(player.home).filter((name) => name.endsWith('.mp4'))).toEqual([])
  // The failed try has given the id free again; otherwise this one would answer `already-held`.
  expect(await library.transfers.downloadCloudClips([cloudClipId])).toMatchObject([{ ok: true, cloudClipId }])
  const [clip] = library.getClips()
  expect(clip).toMatchObject({ title: 'Nice: one', cloudClipId, hasFacecam: true, facecamInClip: true })
  expect(readFileSync(clip?.filePath ?? '').equals(readFileSync(samples.at('burned.mp4')))).toBe(true)
  // The path must have been rewritten to this machine's own folder.
  expect(player.records.manifests.read(clip?.filePath ?? '')?.tracks.facecam?.file).toMatch(player.at('userData'))
  expect(await library.revertClip(clip?.id ?? '')).toMatchObject({ ok: true })
  expect(readFileSync(clip?.filePath ?? '').equals(readFileSync(samples.at('clip.mp4')))).toBe(true)
})

test('a download that breaks off leaves nothing, and an id is never a path', async () => {
  const { send } = await upload(await open())
  const cloudClipId = await send()
  const { player, library } = await open()
  await cloud.disturb('GET /storage/:file*', { cutOff: true })
  // An id becomes part of the work file's name: `../clip` would lead to `clip.mp4` outside the
  // staging folder. Such ids are refused before a row is looked up.
  expect(await library.transfers.downloadCloudClips([cloudClipId, '../clip', '..'])).toEqual([
    { cloudClipId, ok: false, reason: 'fetch-failed' },
    { cloudClipId: '../clip', ok: false, reason: 'fetch-failed' },
    { cloudClipId: '..', ok: false, reason: 'fetch-failed' },
  ])
  expect(filesBelow(player.folders.clips)).toEqual([])
  expect(await library.transfers.pullCloudClip(cloudClipId)).toMatchObject({ ok: true })
})

test('clips of one title come side by side', async () => {
  const first = await open()
  const ids: string[] = []
  for (const seconds of [1, 2]) await makeClip(first.player.clip(`${seconds}.mp4`), { seconds })
  await first.library.scan()
  for (const { id } of first.library.getClips())
    ids.push((await first.library.transfers.uploadClipToCloud(id)).cloudClipId ?? '')
  const { library } = await open()
  // Both downloads look for a free path at the same time, and the second must not take the one
  // that the first has chosen.
  const downloads = await Promise.all(ids.map((id) => library.transfers.pullCloudClip(id)))
  expect(downloads).toMatchObject([{ ok: true }, { ok: true }])
  // The lengths tell the clips apart, in whichever order they arrive. Had one overwritten the
  // other, a length would be missing.
  expect(library.getClips().map(({ durationSec }) => durationSec)).toEqual(expect.arrayContaining([1, 2]))
})

test('a shared clip comes once, also when it was deleted since', async () => {
  const { send } = await upload(await open())
  const cloudClipId = await send()
  const friend = await cloud.apiOf('brandt')
  const shared = await cloud.call<{ delivered: string[] }>('POST', `/api/cloud-clips/${cloudClipId}/share`, {
    recipientIds: ['player-brandt'],
  })
  expect(shared.delivered).toEqual(['player-brandt'])

  const { library } = await open(friend)
  // Only reads the cloud library. The share must not count as fetched by this, or the next call
  // would bring nothing.
  expect(await library.transfers.downloadSharedClips(false)).toEqual([])
  const [download] = await library.transfers.downloadSharedClips()
  if (!download?.ok) throw new Error('the shared clip did not come')
  expect(download.path).toMatch(/Mirelle - Nice one - [\d_-]+\.mp4$/i)
  const copy = await library.copyReceivedClip(library.getClips()[0]?.id ?? '')
  if (!copy.ok) throw new Error(copy.message)
  const saved = await library.transfers.uploadClipToCloud(copy.clipId)
  // The copy is the friend's own clip, so its upload gets a new id instead of the shared clip's.
  expect([saved.ok, saved.cloudClipId === download.cloudClipId]).toEqual([true, false])
  await library.deleteClip(copy.clipId)
  await library.deleteClip(library.getClips()[0]?.id ?? '')
  expect(existsSync(download.path)).toBe(false)
  // The file is gone, but the id stays noted among the fetched shares.
  expect(await library.transfers.downloadSharedClips()).toEqual([])
})

test('a friend’s film stays out while the media tool is too old to read it safely', async () => {
  const { send } = await upload(await open())
  await cloud.call('POST', `/api/cloud-clips/${await send()}/share`, { recipientIds: ['player-brandt'] })
  const friend = await cloud.apiOf('brandt')
  const [{ cloudClipId } = never()] = (await createCloudRecords(friend).list()).rows
  let isSafe = false
  const { library } = await open(friend, { isToolSafe: () => isSafe })
  // Asks for the clip by its id, which is refused at once. `downloadSharedClips` would wait here
  // until the tool is new enough.
  expect(await library.transfers.downloadCloudClips([cloudClipId])).toMatchObject([{ ok: false }])
  isSafe = true
  expect(await library.transfers.downloadSharedClips()).toMatchObject([{ ok: true }])
})

test.each(['secret.txt', 'kestova-facecam-tracks/other.facecam.mp4'])(
  'a friend’s clip has no camera, though its manifest names %s',
  async (name) => {
    const { send } = await upload(await open())
    const cloudClipId = await send()
    const { player, library } = await open(await cloud.apiOf('brandt'))
    const { cameraTracks, manifests } = player.records
    const file = player.at('userData', name)
    // The named file does exist on the friend's machine, so the camera must be dropped even though
    // the path leads to something.
    put('clip.mp4', file)
    const moments = Array.from({ length: 5000 }, () => ({ atSec: 1, category: 'kill' }))
    const tracks = { micSidecarWav: file, facecam: { file } }
    const captions = [{ startSec: 1, endSec: 80_000, text: 'for hours' }]
    // The manifest claims 0.1 seconds, but the film lasts 2, and the measured length counts. With
    // 0.1 as the limit, all moments at second 1 would be dropped; with 2 they pass, and the first
    // 500 of the 5000 are kept. The caption from 1 to 80,000 ends at 2.
    const manifest = JSON.stringify({ capture: { durationSec: 0.1 }, tracks, moments, captions, original: { file } })
    await cloud.call('PATCH', `/api/cloud-clips/${cloudClipId}/manifest`, { manifest })
    await cloud.call('POST', `/api/cloud-clips/${cloudClipId}/share`, { recipientIds: ['player-brandt'] })

    expect(await library.transfers.downloadSharedClips()).toMatchObject([{ ok: true }])
    expect(await library.copyReceivedClip(library.getClips()[0]?.id ?? '')).toMatchObject({ ok: true })
    expect(library.getClips()).toHaveLength(2)
    // Covers the received clip and its copy, as copying must not bring the dropped parts back.
    for (const { filePath } of library.getClips()) {
      const kept = manifests.read(filePath)
      expect(kept).toMatchObject({ tracks: {}, moments: { length: 500 }, capture: { durationSec: 2 } })
      expect(kept?.captions).toEqual([{ startSec: 1, endSec: 2, text: 'for hours' }])
      expect(kept).not.toHaveProperty('original')
      expect(existsSync(cameraTracks.pathFor(filePath))).toBe(false)
    }
  },
)

test('a friend’s film that would fill the memory stays out, and is asked for once', async () => {
  const { player, library } = await open()
  await makeClip(player.clip(NAME), { seconds: 0.1, size: '8192x4400' })
  await library.scan()
  const { cloudClipId = '' } = await library.transfers.uploadClipToCloud(library.getClips()[0]?.id ?? '')
  const shared = { ...(await cloud.clip(cloudClipId)), origin: 'SHARE_CONNECT' }

  const api = await cloud.apiOf('brandt')
  const listing = { ok: true, status: 200, body: [shared] }
  // The friend's list holds just the uploaded row, marked as shared. Other calls go on to the
  // service.
  const call = (name: string, ...rest: unknown[]) =>
    name === 'GET /api/cloud-clips' ? listing : Reflect.apply(api.call, api, [name, ...rest])
  const friend = await open({ ...api, call } as ServiceApi)
  const pull = () => friend.library.transfers.downloadSharedClips()
  // The first pull finishes before the second starts. It notes the refused clip as fetched, so the
  // second passes over it.
  expect([await pull(), await pull()]).toMatchObject([[{ ok: false }], []])
  expect(filesBelow(friend.player.home).filter((name) => name.endsWith('.mp4'))).toEqual([])
})

test('a shared clip with a long Japanese title comes, and not again when the machine stopped just then', async () => {
  // Each of these characters takes three bytes in UTF-8, 360 in all, while many file systems allow
  // 255 for a name. The file name has to be cut, but the title must arrive whole.
  const title = 'あ'.repeat(120)
  const first = await open()
  const { id, send } = await upload(first)
  await first.library.setClipTitle(id, title)
  await cloud.call('POST', `/api/cloud-clips/${await send()}/share`, { recipientIds: ['player-brandt'] })

  const friend = await cloud.apiOf('brandt')
  const { player, library } = await open(friend)
  expect(await library.transfers.downloadSharedClips()).toMatchObject([{ ok: true }])
  await library.stop()
  // Leaves the state of a machine that stopped after the clip was added, but before its arrival
  // was noted.
  for (const file of ['shared-clip-downloads.json', 'cloud-clip-links.json']) rmSync(player.at('userData', file))

  const next = player.open({ service: friend })
  opened.push({ player, library: next })
  await next.start()
  // The clip is found by the cloud id in its library entry, and noted now instead of being fetched
  // again.
  expect(await next.transfers.downloadSharedClips()).toEqual([])
  expect(next.getClips()).toMatchObject([{ title }])
  await next.deleteClip(next.getClips()[0]?.id ?? '')
  // Without the note made by the previous call, the deleted clip would come back here.
  expect(await next.transfers.downloadSharedClips()).toEqual([])
})

/**
 * Its return type lets `?? never()` remove `undefined` from a value, and a missing clip fails the
 * test with a clear message.
 */
function never(): never {
  throw new Error('there is no clip')
}
