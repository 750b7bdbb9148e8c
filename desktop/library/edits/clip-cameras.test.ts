/*
 * Checks how the camera is drawn into clips and taken out again, on real video files and with
 * ffmpeg. `captured` puts a clip and its camera recording on disk and starts the library; a test
 * then works on the clip through the library or the camera handlers and reads back colours,
 * loudness, length and the files that are left. The colours change over time, so a sample tells
 * both which picture is shown and which part of the capture it comes from.
 */
import { copyFileSync, existsSync, mkdirSync, renameSync } from 'node:fs'
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { type Corner, normalizeFacecamLayout } from '../../../shared/facecam-layout.ts'
import { readMp4Duration } from '../../media/clips/mp4-boxes.ts'
import { colorAt, loudnessOf, makeClip } from '../../media/test/clips.ts'
import { probeStreams } from '../../media/tool/probe-streams.ts'
import { anyMediaJobRunning } from '../../media/tool/run-process.ts'
import type { ClipLibrary } from '../clip-library.ts'
import { createPlayer, ffmpeg, filesBelow, type Player } from '../test/library-fixture.ts'
import { createClipCameras, type ClipCameras } from './clip-cameras.ts'

const NAME = 'kestova-clip-1700000000000.mp4'
/**
 * Points for `colorAt`, each inside the camera's picture when it sits in that corner. With the
 * camera elsewhere, the same point shows the clip's own colour.
 */
const bottomRight = [280, 160] as const
const topLeft = [40, 20] as const

let player: Player
let library: ClipLibrary
let keepsSeparateTrack = true
let corner: Corner = 'bottom-right'

beforeEach(() => {
  // These variables outlive a test, so the choices are set back before each one.
  keepsSeparateTrack = true
  corner = 'bottom-right'
  player = createPlayer()
  library = player.open()
})
afterEach(async () => {
  await library.stop()
  player.remove()
})

/** A captured clip: red, then blue, with the camera beside it: lime, then yellow. */
async function captured() {
  const { cameraTracks, manifests } = player.records
  const path = player.clip(NAME)
  const track = cameraTracks.pathFor(path)
  for (const folder of [player.folders.clips, cameraTracks.folder]) mkdirSync(folder, { recursive: true })
  // Four colours for four seconds: the clip turns from red to blue at second 2, and the camera
  // from lime to yellow at the same moment.
  makeClip(path, { colors: ['red', 'red', 'blue', 'blue'] })
  makeClip(track, { colors: ['lime', 'lime', 'yellow', 'yellow'], gameHz: null })
  const manifest = await manifests.seed(path, { capturedAt: new Date(0).toISOString(), durationSec: 4 })
  if (!manifest) throw new Error('the clip has no manifest')
  const withCamera = { ...manifest, tracks: { facecam: { file: track, offsetSec: 0 } } }
  await manifests.write(path, withCamera)
  // The files and the manifest have to be there before the library starts, so that it finds a clip
  // with its camera.
  await library.start()
  // The choices are functions that read the variables above at each call, so a test can change
  // them between two burns.
  const cameras: ClipCameras = createClipCameras(library, {
    ffmpegPath: () => ffmpeg,
    layout: () => ({ ...normalizeFacecamLayout(undefined), corner }),
    keepsSeparateTrack: () => keepsSeparateTrack,
    borderPicturePath: () => undefined,
  })
  return { path, track, cameras, manifest: withCamera, id: library.getClips()[0]?.id ?? '' }
}

test('the camera goes into a clip and out of it again, across a trim and a mute', async () => {
  const { path, cameras, id } = await captured()
  const burn = () => cameras.handlers.burn({ clipId: id })
  expect(await burn()).toEqual({ ok: true, output: path })
  expect([colorAt(path, 1), colorAt(path, 1, ...bottomRight)]).toEqual(['red', 'lime'])
  expect(library.getClips()[0]).toMatchObject({ facecamInClip: true })

  // The trim keeps 1.5 to 4, so second 0.2 of the clip is 1.7 of the capture (red, lime) and
  // second 1 is 2.5 (blue, yellow). The burn that follows has to shift the camera by the same 1.5
  // seconds.
  expect(await library.trimClip(id, 1.5, 4)).toMatchObject({ ok: true })
  expect(await burn()).toMatchObject({ ok: true })
  expect([colorAt(path, 0.2), colorAt(path, 0.2, ...bottomRight), colorAt(path, 1, ...bottomRight)]).toEqual([
    'red',
    'lime',
    'yellow',
  ])
  expect(loudnessOf(path, 440)).toBeCloseTo(1, 1)

  await library.setClipMuted(id, true)
  // This renders the clip anew from its original. Only one stream may be left afterwards, because
  // the clip was muted before and has to stay so.
  expect(await library.removeClipCamera(id)).toEqual({ ok: true, clipId: id })
  expect([colorAt(path, 0.2, ...bottomRight), colorAt(path, 1, ...bottomRight)]).toEqual(['red', 'blue'])
  expect((await probeStreams(ffmpeg, path))?.streams).toHaveLength(1)
  expect(await library.removeClipCamera(id)).toEqual({ ok: false, message: 'no camera to remove' })

  await library.setClipMuted(id, false)
  expect(await burn()).toMatchObject({ ok: true })
  expect([colorAt(path, 1), colorAt(path, 1, ...bottomRight)]).toEqual(['blue', 'yellow'])
  expect(loudnessOf(path, 440)).toBeCloseTo(1, 1)
  expect(await readMp4Duration(path)).toBeCloseTo(2.5, 1)
  // One original serves all these edits, and no work files stay behind. It dates from before the
  // first burn, so reverting gives four seconds again, with red where the camera was.
  expect(filesBelow(player.folders.clips)).toEqual([`.originals/${NAME}`, NAME])
  expect(await library.revertClip(id)).toMatchObject({ ok: true })
  expect([colorAt(path, 1, ...bottomRight), await readMp4Duration(path)]).toEqual(['red', 4])
})

test('the camera moves to where the player wants it now', async () => {
  const { path, cameras, id } = await captured()
  for (const next of ['bottom-right', 'top-left'] as const) {
    corner = next
    expect(await cameras.handlers.burn({ clipId: id })).toMatchObject({ ok: true })
  }
  // Red at the bottom right shows that the second burn didn't draw over the picture that had the
  // first one in it.
  expect([colorAt(path, 1, ...topLeft), colorAt(path, 1, ...bottomRight)]).toEqual(['lime', 'red'])
})

test('a captioned copy has a camera of its own, which follows it to another name', async () => {
  const { path, manifest, id } = await captured()
  const clip = library.findClip(id)
  const burned = player.clip('burned.trimming.mp4')
  copyFileSync(path, burned)
  const copy = clip && (await library.addCaptionedCopy(clip, burned, manifest))
  // The library isn't told of the new name. The scan has to find it and bring the copy's camera
  // along.
  renameSync(copy ?? '', player.clip('Best.mp4'))
  await library.scan()
  expect(library.getClips().map(({ hasFacecam }) => hasFacecam)).toEqual([true, true])
})

test('a burn ends with its clip', async () => {
  const { cameras, id } = await captured()
  const burn = cameras.handlers.burn({ clipId: id })
  // Without this wait the deletion could come before the render has begun, and the test would
  // prove nothing about stopping it.
  await vi.waitFor(() => expect(anyMediaJobRunning()).toBe(true))
  expect(await library.deleteClip(id)).toBe(true)
  // Checked without another wait: `deleteClip` may only answer once the render has ended.
  expect(anyMediaJobRunning()).toBe(false)
  expect(await burn).toEqual({ ok: false, reason: 'render-failed' })
  expect(filesBelow(player.folders.clips)).toEqual([])
})

test('without kept recordings a new clip gets the camera for good', async () => {
  keepsSeparateTrack = false
  const { path, track, cameras, manifest } = await captured()
  expect(await cameras.burnAfterCapture(manifest, path)).toBe(true)
  expect([colorAt(path, 1), colorAt(path, 1, ...bottomRight), existsSync(track)]).toEqual(['red', 'lime', false])
  // Neither the recording nor its mention in the manifest is left, so this camera can't be taken
  // out again.
  expect(player.records.manifests.read(path)?.tracks).toEqual({})
  expect([filesBelow(player.folders.clips), library.getClips()[0]?.processing]).toEqual([[NAME], undefined])
})

test('a trim during the burn after a capture costs neither the trim nor the camera', async () => {
  keepsSeparateTrack = false
  const { path, track, cameras, manifest, id } = await captured()
  // Both start together. A burn for good must not replace a clip that has an original, so it gives
  // way and answers false.
  const [isBurned, trim] = await Promise.all([cameras.burnAfterCapture(manifest, path), library.trimClip(id, 1, 3)])
  expect([isBurned, trim]).toEqual([false, { ok: true, clipId: id }])
  expect([colorAt(path, 0.5, ...bottomRight), await readMp4Duration(path)]).toEqual(['red', 2])
  expect([existsSync(track), library.getClips()[0]?.hasOriginal]).toEqual([true, true])
  // The recording is still there, so the camera can be drawn in later. The trim began at second 1,
  // which puts lime at 0.5 and yellow at 1.5.
  expect(await cameras.handlers.burn({ clipId: id })).toMatchObject({ ok: true })
  expect([colorAt(path, 0.5, ...bottomRight), colorAt(path, 1.5, ...bottomRight)]).toEqual(['lime', 'yellow'])
})
