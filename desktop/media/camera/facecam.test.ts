/*
 * Runs burns, camera cuts, crops and the take details against small generated films with a real
 * ffmpeg, and judges most pictures by the colour at single points. The shared clip is red and the
 * shared camera track lime, so lime in the clip means that the camera was drawn there. Burns
 * overwrite the clip, so it is copied afresh before each test, while the track is made once. The
 * burns helper builds a service around one manifest, and a test replaces only the options it is
 * about.
 */
import { execFileSync } from 'node:child_process'
import { copyFileSync, mkdirSync, mkdtempSync, readdirSync, renameSync, rmSync, utimesSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { afterAll, beforeAll, beforeEach, expect, test, vi } from 'vitest'
import { normalizeFacecamLayout } from '../../../shared/facecam-layout.ts'
import type { ClipManifest, FacecamTrack } from '../../../shared/records/clip-manifest.ts'
import { cameraTracks } from '../../files/camera-tracks.ts'
import { readMp4Duration } from '../clips/mp4-boxes.ts'
import { colorAt, ffmpegPath, loudnessOf, makeClip, makeResizedFilm } from '../test/clips.ts'
import { makeNumberedFilm, numberedFrames } from '../test/numbered-film.ts'
import { probeStreams, videoSize } from '../tool/probe-streams.ts'
import { cleanTakeDetails, parseCleanTakeDetails } from './camera-free-take.ts'
import { cropFrameCamera, cutFacecamTrack } from './camera-track.ts'
import { createFacecamBurns, type FacecamBurnsOptions, type PlaceBurn } from './facecam-burns.ts'

const folder = mkdtempSync(join(tmpdir(), 'kestova-facecam-'))
const at = (name: string) => join(folder, name)
/**
 * The burns must get the same tracks object that names the track file, since they refuse a file it
 * does not hold.
 */
const tracks = cameraTracks({ userData: folder, folders: { clips: folder } })
const clip = at('clip.mp4')
const track = tracks.pathFor(clip)

beforeAll(() => {
  mkdirSync(tracks.folder)
  makeClip(track, { colors: ['lime', 'lime'], gameHz: null })
  makeClip(at('captured.mp4'), { colors: ['red', 'red'] })
})
afterAll(() => rmSync(folder, { recursive: true, force: true }))
beforeEach(() => copyFileSync(at('captured.mp4'), clip))

/**
 * Describes a usable camera over a clip of 2 seconds. The first argument changes single fields of
 * the track; the second is spread last and replaces whole fields of the manifest.
 */
const manifest = (facecam: Partial<FacecamTrack> = {}, more: Partial<ClipManifest> = {}): ClipManifest => ({
  manifestVersion: 2,
  clipBasename: 'clip.mp4',
  capture: { capturedAt: '', durationSec: 2, origin: 'manual' },
  tracks: { facecam: { file: track, offsetSec: 0, ...facecam } },
  moments: [],
  captions: [],
  ...more,
})

/**
 * The rename leaves nothing at the work path, so the clean-up in burnBeside also meets a file that
 * is already gone.
 */
const place: PlaceBurn = async (clipPath, burned) => {
  renameSync(burned, clipPath)
  return true
}

const burns = (stored: ClipManifest | undefined, more: Partial<FacecamBurnsOptions> = {}) =>
  createFacecamBurns({
    ffmpegPath: () => ffmpegPath,
    layout: () => normalizeFacecamLayout({ border: { kind: 'color', color: '#ffffff', radiusPercent: 0.2 } }),
    tracks,
    readManifest: () => stored,
    cameraFreeTake: () => undefined,
    borderPicturePath: () => undefined,
    ...more,
  })
/**
 * A point at the lower right of a 320 by 180 picture, where the camera lies when the layout names
 * no corner.
 */
const corner = [280, 160] as const

test('the camera is burned into a clip once at a time, and no work file stays', async () => {
  const service = burns(manifest())
  // The first call runs as far as its first await before the second begins, and by then the clip
  // is marked as in flight.
  const both = await Promise.all([service.burnFacecamIntoClip(clip, place), service.burnFacecamIntoClip(clip, place)])
  expect(both).toEqual([
    { ok: true, output: clip },
    { ok: false, reason: 'already-running' },
  ])
  expect([colorAt(clip, 1, ...corner), colorAt(clip, 1)]).toEqual(['lime', 'red'])
  // With no window and no mute the burn copies the sound, so it has to survive.
  expect(loudnessOf(clip, 440)).toBeCloseTo(1, 1)
  expect(readdirSync(folder).filter((name) => name.includes('trimming'))).toEqual([])
})

// The stored width times the pixel shape is the width on screen: 180 × 64/45 = 256 and 180 × 8/9 =
// 160. The height stays.
test.each([
  ['wide', '180x144', '64/45', 256],
  ['narrow', '180x120', '8/9', 160],
])('a clip with %s pixels keeps its shape, without bars', async (_, stored, pixel, width) => {
  const height = Number(stored.split('x')[1])
  const [left, top] = [width / 2 - 30, height / 2 - 30]
  // Drawn with square pixels first and then squeezed to the stored size; setsar records the shape
  // that undoes the squeeze.
  const square = `color=red:s=${width}x${height}:r=30:d=1,drawbox=${left}:${top}:60:60:lime:fill`
  const film = ['-f', 'lavfi', '-i', `${square},scale=${stored.replace('x', ':')},setsar=${pixel}`]
  execFileSync(ffmpegPath, ['-v', 'error', '-y', ...film, '-pix_fmt', 'yuv420p', clip])
  expect(await burns(manifest()).burnFacecamIntoClip(clip, place)).toMatchObject({ ok: true })

  const probe = await probeStreams(ffmpegPath, clip)
  expect(probe && videoSize(probe)).toEqual({ width, height })
  // At a width of 256 the square begins at 98, and the row reads 1, 94, 102, 154, 162 and 254. The
  // outermost points would catch bars, and the ones close to the edges a square that was stretched
  // or moved.
  const row = [1, left - 4, left + 4, left + 56, left + 64, width - 2].map((x) => colorAt(clip, 0.5, x, height / 2))
  const column = [1, top - 4, top + 4, top + 56].map((y) => colorAt(clip, 0.5, width / 2, y))
  expect(row).toEqual(['red', 'red', 'lime', 'lime', 'red', 'red'])
  expect(column).toEqual(['red', 'red', 'lime', 'lime'])
})

test('a clip that begins in a small window stays as large as it becomes', async () => {
  rmSync(clip)
  makeResizedFilm(clip, [
    ['red', '160x90', 0.5],
    ['red', '320x180', 1.3],
  ])
  expect(await burns(manifest()).burnFacecamIntoClip(clip, place)).toMatchObject({ ok: true })
  // The first time falls in the small part and the second in the large one. The camera and the
  // background must be at the same points in both, though the source changes its size after half a
  // second.
  expect([0.2, 1.5].map((sec) => [corner, [20, 20] as const].map((point) => colorAt(clip, sec, ...point)))).toEqual([
    ['lime', 'red'],
    ['lime', 'red'],
  ])
  const probe = await probeStreams(ffmpegPath, clip)
  expect(probe && videoSize(probe)).toEqual({ width: 320, height: 180 })
})

test('a clip that shows the camera already is drawn anew from its clean take', async () => {
  const take = {
    file: makeClip(at('take.mp4'), { colors: ['blue', 'yellow', 'yellow'] }),
    window: { startSec: 1, endSec: 3 },
  }
  const stored = manifest({}, { facecamBurnedIn: true })
  expect(await burns(stored).burnFacecamIntoClip(clip, place)).toEqual({ ok: false, reason: 'no-clean-take' })
  expect(await burns(stored, { cameraFreeTake: () => take }).burnFacecamIntoClip(clip, place)).toMatchObject({
    ok: true,
  })
  // The window skips the blue first second of the take, so yellow at 0.1 shows that the cut begins
  // in the right place. Red would mean that the clip itself had been the source.
  expect([colorAt(clip, 0.1), colorAt(clip, 1, ...corner)]).toEqual(['yellow', 'lime'])
  expect(await readMp4Duration(clip)).toBeCloseTo(2, 1)
})

// An offset of 2 equals the clip's length, so that camera would begin just as the clip ends. The
// last two cases share a reason but differ in cause: one file does not exist, the other path leads
// out of the track folder.
test.each<[string, ClipManifest | undefined]>([
  ['no-manifest', undefined],
  ['no-facecam', manifest({ offsetSec: 2 })],
  ['no-facecam', manifest({ fromFrame: true })],
  ['facecam-missing', manifest({ file: join(tracks.folder, 'gone.mp4') })],
  ['facecam-missing', manifest({ file: join(tracks.folder, '../clip.mp4') })],
])('a clip is left alone: %s', async (reason, stored) => {
  expect(await burns(stored).burnFacecamIntoClip(clip, place)).toEqual({ ok: false, reason })
  expect(colorAt(clip, 1, ...corner)).toBe('red')
})

test('a clip that changed during the burn is kept', async () => {
  const placed = vi.fn<PlaceBurn>(place)
  // Only a border with an image makes the burn ask for a picture's path, which happens inside the
  // render and so after the clip's first stat. The answer undefined merely drops the border, so
  // the render succeeds and the changed time alone causes the refusal.
  const border = { kind: 'image', image: `${'a'.repeat(64)}.png` }
  const service = burns(manifest(), {
    layout: () => normalizeFacecamLayout({ border }),
    borderPicturePath: () => {
      utimesSync(clip, 1, 1) // asked for while the burn runs
      return undefined
    },
  })
  expect(await service.burnFacecamIntoClip(clip, placed)).toEqual({ ok: false, reason: 'replace-failed' })
  expect(placed).not.toHaveBeenCalled()
})

test('a camera track is cut from its segments, a missing picture held', async () => {
  // The cut takes the lime second of the first film, then half a second without a picture, then
  // blue from 1.5. The reading at 1.2 therefore falls in the held stretch and must still be lime.
  const parts = [
    { file: makeClip(at('0.mkv'), { colors: ['red', 'lime'] }), inSec: 1, durationSec: 1 },
    { file: at('voice.mkv'), inSec: 0, durationSec: 0.5 },
    { file: makeClip(at('2.mkv'), { colors: ['blue'] }), inSec: 0, durationSec: 0.5 },
  ]
  makeClip(at('sound.mp4'))
  // Leaves out the picture, which makes the joint extraction fail and sends the cut through its
  // run for each segment.
  execFileSync(ffmpegPath, ['-v', 'error', '-i', at('sound.mp4'), '-vn', at('voice.mkv')])
  await cutFacecamTrack(ffmpegPath, { parts, durationSec: 2 }, at('track.mp4'))
  expect([0.1, 1.2, 1.8].map((sec) => colorAt(at('track.mp4'), sec))).toEqual(['lime', 'lime', 'blue'])
  expect(await readMp4Duration(at('track.mp4'))).toBeCloseTo(2, 2)
  // The list and the folder of pictures are made beside the first segment, which is this folder,
  // so leftovers would show up here.
  expect(readdirSync(folder).filter((name) => name.startsWith('track.mp4'))).toEqual(['track.mp4'])
})

test('a camera whose frames stand between those of its clip shows every one of them', async () => {
  const film = makeNumberedFilm(at('numbered.mp4'), { seconds: 2, args: ['-bf', '0'] })
  // At the track's 30 frames a second, 0.517 seconds are 15.51 frames, about midway between two.
  // Without the shift to the nearest frame, rounding could double some pictures and skip others.
  const parts = [
    { file: film, inSec: 0.517, durationSec: 1.49 },
    { file: film, inSec: 0, durationSec: 1 },
  ]
  await cutFacecamTrack(ffmpegPath, { parts, durationSec: 2.45 }, at('all.mp4'))
  const numbers = numberedFrames(at('all.mp4')).map(({ number }) => number)
  // Keeps each number that is not one more than the number before it. The first has none before it
  // and stays; the 0 is where the second part starts the film again. A doubled or skipped frame
  // would add an entry.
  expect(numbers.filter((number, index) => number - 1 !== numbers[index - 1])).toEqual([numbers[0], 0])
})

test('a camera is cropped out of the picture', async () => {
  const region = { x: 0.75, y: 0.75, w: 0.25, h: 0.25 }
  await burns(manifest()).burnFacecamIntoClip(clip, place)
  // The folder new does not exist yet, so the crop has to create it. In a picture of 320 by 180
  // the region begins at 240, 135, so the point 40, 20 read below is 280, 155 in the clip, within
  // the camera.
  await cropFrameCamera(ffmpegPath, { input: clip, output: at('new/crop.mp4'), region, durationSec: 2 })
  expect(colorAt(at('new/crop.mp4'), 1, 40, 20)).toBe('lime')
})

test('what the service knows of a take comes back as it was sent', () => {
  const layout = normalizeFacecamLayout({ corner: 'top-left' })
  const take = { file: clip, window: { startSec: 1, endSec: 3 }, layout, micGainDelta: -0.5 }
  // The mute comes from the second argument and not from the take, and the file's path is not
  // sent.
  expect(parseCleanTakeDetails(cleanTakeDetails(take, true, 9))).toEqual({
    window: take.window,
    audioStripped: true,
    cameraLayout: layout,
    takeDurationSec: 9,
    micGainDelta: -0.5,
  })
  // toEqual ignores keys that are undefined, so fields that were left out need no mention.
  expect(parseCleanTakeDetails(JSON.stringify({ window: take.window }))).toEqual({ window: take.window })
  // The last text is an object whose fields fail one by one: an end before the start, a word in
  // place of true, and a change too small to hear. The others are no such object and fall back as
  // a whole.
  for (const text of ['', 'null', '[1]', '{"window":{"startSec":3,"endSec":1},"audioStripped":"yes","micGainDelta":0}'])
    expect(parseCleanTakeDetails(text)).toEqual({})
})
