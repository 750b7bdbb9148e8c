/*
 * Puts a film with numbered frames through a chain of trims, sound changes and camera edits, and
 * checks which frames are left. `first` and `last` hold the frame numbers expected in the clip;
 * each trim moves them, and `check` compares the played film with them. The steps build on each
 * other, so their order matters.
 */
import { copyFileSync, mkdirSync } from 'node:fs'
import { dirname } from 'node:path'
import { afterAll, expect, test } from 'vitest'
import { normalizeFacecamLayout } from '../../../shared/facecam-layout.ts'
import { makeNumberedFilm, playNumberedFilm } from '../../media/test/numbered-film.ts'
import { createPlayer, ffmpeg } from '../test/library-fixture.ts'
import { createClipCameras } from './clip-cameras.ts'

const RATE = 30
const SECONDS = 16
/**
 * Less than one frame, which lasts 0.033 seconds at this rate.
 */
const MOST_LAG_SEC = 0.02
/** The lower right corner, which is the camera's. */
const CAMERA = 'crop=iw*0.4:ih*0.1:iw*0.6:ih*0.75'

const player = createPlayer()
const library = player.open()
afterAll(async () => {
  await library.stop()
  player.remove()
})

/**
 * The camera's track is a copy of the clip itself with no offset, so both show the same number at
 * any moment. The library must have listed the clip before it is described.
 */
async function captured() {
  const path = player.clip('kestova-clip-1700000000000.mp4')
  const track = library.cameraTracks.pathFor(path)
  for (const file of [path, track]) mkdirSync(dirname(file), { recursive: true })
  makeNumberedFilm(path, { seconds: SECONDS, rate: RATE, sounds: 2 })
  copyFileSync(path, track)
  await library.start()
  const [clip] = library.getClips()
  const manifest = await player.records.manifests.seed(path, { capturedAt: '', durationSec: SECONDS })
  if (!clip || !manifest) throw new Error('the clip is not known')
  const { seeded: _, ...capture } = manifest.capture
  const tracks = { micStreamIndex: 2, facecam: { file: track, offsetSec: 0 } }
  await library.newCaptures.describeClip(path, {}, { ...manifest, capture, tracks })
  return clip
}

test('a clip keeps the frames that were asked for, with its sound and its camera, through one edit after the other', async () => {
  const { id, filePath } = await captured()
  const cameras = createClipCameras(library, {
    ffmpegPath: () => ffmpeg,
    layout: () => normalizeFacecamLayout({ corner: 'bottom-right', widthPercent: 0.4, marginPercent: 0 }),
    borderPicturePath: () => undefined,
    keepsSeparateTrack: () => true,
  })
  let first = 0
  let last = SECONDS * RATE - 1

  /** Between two frames each time: a cut begins with the first of those two, and ends with the second. */
  async function trim() {
    // Times refer to the clip as it is now. At first, 0.71 seconds is frame 21.3 and the end is
    // 470.1, so 21 to 470 stay: 450 frames of 480, one second less.
    const lengthSec = (last + 1 - first) / RATE
    expect(await library.trimClip(id, 0.71, lengthSec - 0.33)).toMatchObject({ ok: true })
    first += 21
    last -= 9
  }
  function check() {
    const { frames, clicks } = playNumberedFilm(filePath)
    expect(frames.map(({ number }) => number)).toEqual(Array.from({ length: last + 1 - first }, (_, at) => first + at))
    const flashes = frames.filter(({ number }) => number % RATE === 0).map(({ sec }) => sec)
    // Without this, a film that lost its clicks would pass the next comparison.
    expect(clicks.length).toBeGreaterThan(4)
    expect(clicks.filter((click) => flashes.some((sec) => Math.abs(sec - click) < MOST_LAG_SEC))).toEqual(clicks)
    return frames
  }
  const burnCamera = async () => expect(await cameras.handlers.burn({ clipId: id })).toMatchObject({ ok: true })

  // Five trims without a check between them, so that small errors could add up; frames 105 to 434
  // should be left.
  for (let times = 0; times < 5; times++) await trim()
  check()
  await library.setClipMuted(id, true)
  await trim()
  await library.setClipMuted(id, false)
  expect(await library.setClipMicGain(id, 2)).toMatchObject({ ok: true })
  check()
  await burnCamera()
  await trim()
  await burnCamera()
  // The camera's corner must show the same numbers at the same times as the whole picture, also
  // after a trim between two burns.
  expect(playNumberedFilm(filePath, CAMERA).frames).toEqual(check())
  expect(await library.removeClipCamera(id)).toMatchObject({ ok: true })
  check()
})
