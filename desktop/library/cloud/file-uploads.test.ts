/*
 * Runs the library's uploads of picked files and screenshots against a test service. One service
 * lasts for all tests, while each test gets a reset service, a new player and a freshly started
 * library. Slowed routes hold an upload at a chosen point, so that a test can cancel it or change
 * the file in the meantime.
 */
import { appendFileSync, mkdirSync, writeFileSync } from 'node:fs'
import { afterAll, afterEach, beforeAll, beforeEach, expect, test, vi } from 'vitest'
import { startSignedInService, type SignedInService } from '../../../tests/signed-in-service.ts'
import type { ClipLibrary } from '../clip-library.ts'
import { createPlayer, makeClip, type Player } from '../test/library-fixture.ts'

const PIXEL = 'iVBORw0KGgoAAAANSUhEUgAAAAEAAAABCAYAAAAfFcSJAAAADUlEQVR42mNk+M9QDwADhgGAWjR9awAAAABJRU5ErkJggg=='

let cloud: SignedInService
let player: Player
let library: ClipLibrary

beforeAll(async () => (cloud = await startSignedInService()))
beforeEach(async () => {
  await cloud.reset()
  player = createPlayer()
  library = player.open({ service: cloud.api, onUploadProgress: cloud.onUploadProgress })
  await library.start()
})
// The library is stopped before the player's files are removed, so that it no longer works on
// them.
afterEach(async () => {
  await library.stop()
  player.remove()
})
afterAll(() => cloud.stop())

test('a picked file goes up under its key, can be stopped, and frees the key', async () => {
  const { uploadPickedFileToCloud: upload, cancelPickedUpload: cancel } = library.transfers
  const file = await makeClip(player.at('picked.MP4'))
  // Storage answers only after a minute, which keeps the first upload under way until it is
  // cancelled.
  await cloud.disturb('PUT /storage/:file*', { delayMs: 60_000 })
  const first = upload(file, 'key', 2)
  // Waits until the file's own request has arrived; before that, the cancel could hit an earlier
  // step than the one meant here.
  await vi.waitFor(async () => {
    expect((await cloud.requests()).some(({ route }) => route.startsWith('PUT'))).toBe(true)
  })
  // The key is still taken by the first upload, so the second call is turned away without touching
  // it.
  expect(await upload(file, 'key', 2)).toMatchObject({ status: 409, message: 'already sending' })
  await cancel('key')
  expect(await first).toMatchObject({ ok: false, status: 0, message: 'aborted' })
  // Works only because the cancelled upload gave its key back when it ended.
  expect(await upload(file, 'key', 2)).toMatchObject({ ok: true })
  expect(cloud.progress.at(-1)?.clipId).toBe('key')
  // Picked files are not part of the library, so no link between a file and its cloud copy may be
  // left behind.
  expect(player.records.ledger.links()).toEqual([])
})

// The first file exists but has an unsupported type, which is found from its name alone. The
// second has a fitting name, so only the look at the disk shows that it is a folder.
test.each([
  ['of another kind', 'film.mkv', { status: 400, message: 'unsupported', phase: 'presign' }],
  ['that is a folder', 'folder.mp4', { status: 0, message: 'file not found' }],
])('a picked file %s is refused', async (_, name, answer) => {
  writeFileSync(player.at('film.mkv'), 'film')
  mkdirSync(player.at('folder.mp4'))
  expect(await library.transfers.uploadPickedFileToCloud(player.at(name), 'key')).toEqual({ ok: false, ...answer })
})

test('a screenshot is posted, kept in the cloud, and not linked when it changes on the way', async () => {
  const { uploadScreenshot, uploadScreenshotToCloud } = library.transfers
  const screenshot = await library.recordCapture({ pngBase64: PIXEL, isGame: true, windowTitle: 'Halo' })
  if (!screenshot) throw new Error('the screenshot was not saved')
  const { filePath, id } = screenshot
  expect(await uploadScreenshot(filePath, 'Look')).toMatchObject({ ok: true, status: 201 })
  // A path that belongs to none of the library's screenshots must not be posted, even where such a
  // file exists.
  expect(await uploadScreenshot('/etc/passwd', 'Look')).toMatchObject({ ok: false, message: 'file not found' })

  await cloud.disturb('POST /api/cloud-clips/commit', { delayMs: 60_000 })
  const sending = uploadScreenshotToCloud(id)
  // By the time the commit is asked for, the file has been read and sent, so the edit below comes
  // too late to be part of the copy.
  await vi.waitFor(async () => {
    expect((await cloud.requests()).some(({ route }) => route.endsWith('/commit'))).toBe(true)
  })
  await library.saveSnipEdits(id, { pngBase64: PIXEL })
  await cloud.calm()
  // The service did take the upload, but the file is no longer the one that was sent, so the
  // result is a failure.
  expect(await sending).toMatchObject({ ok: false, message: 'changed-while-sending' })
  const { cloudClipId = '' } = await uploadScreenshotToCloud(id)
  expect((await library.getScreenshots())[0]?.cloudClipId).toBe(cloudClipId)

  appendFileSync(filePath, 'paint') // by another program
  // The list stops reporting a copy as soon as the file differs from what was linked.
  expect((await library.getScreenshots())[0]).not.toHaveProperty('cloudClipId')
  const painted = await library.transfers.settleCloudClip(cloudClipId)
  // Settling sends the changed file again, and its new content gets a copy with another id.
  expect([painted.ok, painted.cloudClipId === cloudClipId]).toEqual([true, false])
  expect((await library.getScreenshots())[0]?.cloudClipId).toBe(painted.cloudClipId)
})

test('equal screenshots share one copy, and lose it together', async () => {
  const { awaitCloudHeal, forgetCloudCopy, settleCloudClip, uploadScreenshotToCloud } = library.transfers
  const capture = { pngBase64: PIXEL, isGame: true, windowTitle: 'Halo' }
  const [first, second] = [await library.recordCapture(capture), await library.recordCapture(capture)]
  if (!first || !second) throw new Error('the screenshots were not saved')
  const copies = async () => (await library.getScreenshots()).map((each) => each.cloudClipId)
  const { cloudClipId = '' } = await uploadScreenshotToCloud(first.id)
  await uploadScreenshotToCloud(second.id)
  expect(await copies()).toEqual([cloudClipId, cloudClipId])

  // As after a new installation, or when the player has renamed the files.
  for (const { path } of player.records.ledger.links()) await player.records.ledger.unlink(path)
  // Proves that the links are really gone, so that the ids seen after the scan can only come from
  // the healing.
  expect(await copies()).toEqual([undefined, undefined])
  await library.scan()
  await awaitCloudHeal()
  expect(await copies()).toEqual([cloudClipId, cloudClipId])

  appendFileSync(first.filePath, 'paint')
  // The first file has changed, but the second still matches the copy, so the old id remains the
  // right answer.
  expect(await settleCloudClip(cloudClipId)).toMatchObject({ ok: true, cloudClipId })
  await forgetCloudCopy(second.id)
  // One screenshot lost the copy by its change and the other by being forgotten.
  expect(await copies()).toEqual([undefined, undefined])
  expect(player.records.ledger.links()).toEqual([])
})
