/*
 * Exercises the clip library on real films in temporary folders. The samples are encoded once;
 * each test then gets a fresh player, copies a sample into the clips folder, starts the library
 * and compares the listed clips, the stored records and the bytes on disk. Tests that need a
 * restart or special options assign a new library to the shared variable, and the cleanup stops
 * whichever one is there before the folders go.
 */
import { execFileSync } from 'node:child_process'
import { createHash } from 'node:crypto'
import {
  copyFileSync,
  existsSync,
  mkdirSync,
  readFileSync,
  renameSync,
  rmSync,
  symlinkSync,
  utimesSync,
  writeFileSync,
} from 'node:fs'
import { dirname, join } from 'node:path'
import { setImmediate as otherWork } from 'node:timers/promises'
import { afterEach, beforeAll, beforeEach, expect, test, vi } from 'vitest'
import type { ManifestCaption } from '../../shared/records/clip-manifest.ts'
import { fingerprint } from '../files/file-print.ts'
import { mediaUrl } from '../files/media-url.ts'
import { newTempFolder, OTHER_DRIVE } from '../files/test/temp-folder.ts'
import { readMp4Duration } from '../media/clips/mp4-boxes.ts'
import { loudnessOf } from '../media/test/clips.ts'
import { audioStreams, probeStreams } from '../media/tool/probe-streams.ts'
import { anyMediaJobRunning } from '../media/tool/run-process.ts'
import { sampleVod } from '../streams/vods/test/sample-vod.ts'
import type { ClipLibrary } from './clip-library.ts'
import { noStreamVods } from './sources/vod-clips.ts'
import { createPlayer, ffmpeg, filesBelow, makeClip, nameOf, type Player } from './test/library-fixture.ts'

/**
 * The number is the capture time in epoch milliseconds: 1700000000000 is 2023-11-14T22:13:20.000Z,
 * which the tests expect as capturedAt.
 */
const NAME = 'kestova-clip-1700000000000.mp4'
const samples = createPlayer()
const short = samples.at('short.mp4')
const long = samples.at('long.mp4')
const withMic = samples.at('with-mic.mp4')

let player: Player
let library: ClipLibrary

beforeAll(async () => {
  // The short sample lasts 2 seconds, so ranges and markers beyond that are outside of it; tests
  // that need room to cut use the one of 20 seconds.
  await Promise.all([makeClip(short), makeClip(long, { seconds: 20 }), makeClip(withMic, { audioStreams: 2 })])
  // Vitest runs a function returned from beforeAll once all tests of the file are done.
  return samples.remove
})
beforeEach(() => {
  player = createPlayer()
  library = player.open()
})
afterEach(async () => {
  // Stopping comes first, so that no running work writes into folders that are being removed.
  await library.stop()
  player.remove()
})

/**
 * Copies and never moves, because the samples are shared by all tests and serve as the reference
 * when bytes are compared.
 */
function put(sample: string, path = player.clip(NAME)) {
  mkdirSync(dirname(path), { recursive: true })
  copyFileSync(sample, path)
  return path
}

/**
 * The returned clip is the one listed at the start. Tests that change it ask current() for its
 * later state.
 */
async function listed(sample: string) {
  put(sample)
  await library.start()
  const clip = library.getClips()[0]
  if (!clip) throw new Error('the clip is not listed')
  return clip
}
const current = (id: string) => library.getClips().find((clip) => clip.id === id)
/**
 * Counts the audio streams in the file itself, so 0 proves that the sound is really gone and not
 * only marked as muted. The result is undefined when the file cannot be probed.
 */
const soundsOf = async (path: string) => {
  const probe = await probeStreams(ffmpeg, path)
  return probe && audioStreams(probe).length
}

test('a clip dropped into the folder is listed, and the client hears of it without asking', async () => {
  await library.start()
  const changed = vi.fn<() => void>()
  library.onLibraryChanged(changed)
  // The file arrives after the start and nobody calls scan, so the library has to notice it by
  // itself.
  put(short)
  await vi.waitFor(() => expect(changed).toHaveBeenCalled())
  expect(library.getClips()).toMatchObject([
    { title: 'Untitled', game: 'Kestova', capturedAt: '2023-11-14T22:13:20.000Z', durationSec: 2, sourceId: 'kestova' },
  ])
})

test('trims compose over one original, and reverting brings the first file back byte for byte', async () => {
  const { id, filePath } = await listed(long)
  await library.setUserMarkers(id, [{ atSec: 2 }, { atSec: 7, label: 'there' }])
  expect(await library.trimClip(id, 5, 12)).toEqual({ ok: true, clipId: id })
  // The new clip begins at 5, so the marker at 2 falls away and the one at 7 moves to 2.
  expect(current(id)?.markers).toEqual([{ atSec: 2, category: 'custom', label: 'there' }])
  // This range counts in the seconds of the trimmed clip. As that begins at second 5 of the
  // original, 1 to 4 becomes the window 6 to 9, and the marker at 2 moves to 1.
  expect(await library.trimClip(id, 1, 4)).toEqual({ ok: true, clipId: id })

  expect(await readMp4Duration(filePath)).toBeCloseTo(3, 1)
  expect(player.records.index.read(NAME)?.original?.window).toEqual({ startSec: 6, endSec: 9 })
  expect(current(id)).toMatchObject({ hasOriginal: true, markers: [{ atSec: 1 }] })

  expect(await library.revertClip(id)).toEqual({ ok: true, clipId: id })
  expect(readFileSync(filePath).equals(readFileSync(long))).toBe(true)
  // The marker that the first trim cut off is back as well, at its old place.
  expect(current(id)).toMatchObject({ hasOriginal: false, markers: [{ atSec: 2 }, { atSec: 7 }] })
  // The folder holds the clip alone: the kept original was used up and no working file is left.
  expect(filesBelow(player.folders.clips)).toEqual([NAME])
})

test.skipIf(!existsSync(OTHER_DRIVE))('a clip on a drive that came after the start can be edited', async () => {
  // Seen from the clips, it is the same whether their own drive has changed or that of the unfinished files.
  symlinkSync(newTempFolder('drive', OTHER_DRIVE), player.folders.staging)
  const { id, filePath } = await listed(withMic)
  await player.records.manifests.seed(filePath, { capturedAt: '', durationSec: 2 })
  // The gain can only be changed when the manifest says which stream is the microphone.
  await player.records.manifests.patch(filePath, { tracks: { micStreamIndex: 2 } })
  const burned = put(short, player.clip('burned.trimming.mp4'))
  expect(await library.setClipMicGain(id, 1.5)).toMatchObject({ ok: true })
  expect(await library.trimClip(id, 0.5, 1.5)).toMatchObject({ ok: true })
  // The fingerprint is taken right here, after the gain and the trim, because it has to describe
  // the file that the burn replaces.
  expect(await library.replaceClipWithBurn(id, burned, { seen: fingerprint(filePath), captions: [] })).toBe(true)
  expect(await library.revertClip(id)).toMatchObject({ ok: true })
  // Three edits went across the drives, and still the first file comes back, not one of the states
  // in between.
  expect(readFileSync(filePath).equals(readFileSync(withMic))).toBe(true)
})

test.each(['an empty index', 'no user data'])(
  'with %s, untouched originals stay so, and can be brought back',
  async (left) => {
    const { id, filePath } = await listed(long)
    await library.setClipMuted(id, true)
    await library.trimClip(id, 5, 12)
    await library.stop()
    // With an empty last part the path is the whole user data folder; otherwise it is the index
    // file alone.
    rmSync(player.at('userData', left === 'no user data' ? '' : 'kestova-clip-index.json'), { recursive: true })
    if (left === 'an empty index') writeFileSync(player.at('userData', 'kestova-clip-index.json'), '')

    library = player.open()
    await library.start()
    // With its records gone, the clip must be recognised as edited by the original that still lies
    // on disk. Its length of 7 is that of the cut from 5 to 12.
    expect(current(id)).toMatchObject({ hasOriginal: true, durationSec: 7 })
    // This edit must not store the already trimmed film as the original, or the revert below would
    // bring back 7 seconds instead of 20.
    expect(await library.trimClip(id, 1, 3)).toMatchObject({ ok: true })
    expect(current(id)).toMatchObject({ hasOriginal: true, durationSec: 2 })
    await library.setClipMuted(id, true)
    expect(await library.revertClip(id)).toMatchObject({ ok: true })
    expect(readFileSync(filePath).equals(readFileSync(long))).toBe(true)
    expect(current(id)).toMatchObject({ hasOriginal: false, muted: false })
  },
)

test('a found clip whose name is as long as the disk takes can be edited, and keeps its time', async () => {
  // The letter takes three bytes in UTF-8, so the name has 83 * 3 + 2 + 4 = 255 bytes, the limit
  // of common file systems. Any side file named by adding to it could not be created.
  const name = `${'あ'.repeat(83)}ab.mp4`
  put(long, player.clip(name))
  await library.start()
  const { id = '', filePath = '', capturedAt } = library.getClips()[0] ?? {}
  await library.setUserMarkers(id, [{ atSec: 6 }])
  expect(await library.trimClip(id, 5, 8)).toEqual({ ok: true, clipId: id })
  // The name holds no capture time, so the time found at the first listing must survive the new
  // file. The marker moves from 6 to 1.
  expect(current(id)).toMatchObject({ durationSec: 3, markers: [{ atSec: 1 }], hasOriginal: true, capturedAt })
  expect(await library.revertClip(id)).toEqual({ ok: true, clipId: id })
  expect(readFileSync(filePath).equals(readFileSync(long))).toBe(true)
  expect(filesBelow(player.folders.clips)).toEqual([name])
})

test.each([
  ['a range that is too short', 0, 0.4, 'invalid trim range'],
  ['a missing start', Number.NaN, 1, 'invalid trim range'],
  ['a range behind the end', 3, 4, 'invalid trim range'],
])('%s changes nothing', async (_, startSec, endSec, message) => {
  const { id, filePath } = await listed(short)
  // The sample lasts 2 seconds, so 3 to 4 lies behind its end, while 0 to 0.4 is inside but too
  // short to keep.
  expect(await library.trimClip(id, startSec, endSec)).toEqual({ ok: false, message })
  expect(readFileSync(filePath).equals(readFileSync(short))).toBe(true)
  // A refused range leaves neither a kept original nor a half-made film.
  expect(filesBelow(player.folders.clips)).toEqual([NAME])
})

test('unmuting restores the sound alone: markers and trims made meanwhile stay', async () => {
  const { id, filePath } = await listed(long)
  expect(await library.setClipMuted(id, true)).toMatchObject({ muted: true })
  expect(await soundsOf(filePath)).toBe(0)
  await library.setUserMarkers(id, [{ atSec: 6, label: 'later' }])
  await library.trimClip(id, 5, 8)

  // Putting the original back would undo the trim, so the sound has to return for the seconds 5 to
  // 8 alone.
  expect(await library.setClipMuted(id, false)).toMatchObject({ muted: false })
  expect(await soundsOf(filePath)).toBe(1)
  expect(await readMp4Duration(filePath)).toBeCloseTo(3, 1)
  // The marker was set at 6 while the clip was muted and moved to 1 with the trim. Unmuting must
  // not fall back to the markers from before the mute.
  expect(current(id)?.markers).toEqual([{ atSec: 1, category: 'custom', label: 'later' }])
})

test('a clip that was only muted gets its very file back, and keeps its new markers', async () => {
  const { id, filePath } = await listed(short)
  await library.setClipMuted(id, true)
  await library.setUserMarkers(id, [{ atSec: 1 }])
  await library.setClipMuted(id, false)
  // Equal bytes show that the kept file itself returned rather than a newly written one. No
  // original is needed any more, yet the marker set meanwhile stays.
  expect(readFileSync(filePath).equals(readFileSync(short))).toBe(true)
  expect(current(id)).toMatchObject({ hasOriginal: false, markers: [{ atSec: 1 }] })
})

test('a clip whose sound cannot be taken out is marked as muted all the same, so that it is sent without', async () => {
  // The path leads to no program, so taking the sound out of the file fails.
  library = player.open({ ffmpegPath: () => player.at('no-program') })
  const { id } = await listed(short)
  expect(await library.setClipMuted(id, true)).toMatchObject({ muted: true })
})

test('a mute taken back at once leaves no clip that is silent but not marked so', async () => {
  const { id, filePath } = await listed(short)
  // Either call may win. What counts is that the mark and the file agree afterwards: no audio
  // stream if muted, one if not.
  await Promise.all([library.setClipMuted(id, true), library.setClipMuted(id, false)])
  expect(await soundsOf(filePath)).toBe(current(id)?.muted ? 0 : 1)
})

test('captions that are drawn into a trimmed clip, or written since, come back with its original', async () => {
  const clip = await listed(long)
  const { id, filePath } = clip
  // Start times are rounded to whole seconds, so 6.95 is compared as 7.
  const texts = () => library.readManifest(filePath)?.captions.map(({ startSec, text }) => [Math.round(startSec), text])
  const write = (...captions: ManifestCaption[]) =>
    library.changeManifest(clip, (now) => ({ captions: [...now.captions, ...captions] }))
  await library.prepareManifest(clip)
  // The trim from 5 to 12 removes the first line and moves the second from 6 to 1.
  await write({ startSec: 1, endSec: 2, text: 'cut away' }, { startSec: 6, endSec: 7, text: 'drawn' })
  await library.trimClip(id, 5, 12)

  // The fingerprint and the captions are read before the burn, as an export would do. The line
  // written after this is not among them, so it counts as not drawn and has to stay editable.
  const seen = fingerprint(filePath)
  const { captions = [] } = library.readManifest(filePath) ?? {}
  const burned = player.clip('burned.trimming.mp4')
  copyFileSync(short, burned)
  await write({ startSec: 3, endSec: 4, text: 'written during the burn' })
  expect(await library.replaceClipWithBurn(id, burned, { seen, captions })).toBe(true)
  // The drawn line left the editable captions, since it is part of the picture now and would
  // otherwise appear twice.
  expect(texts()).toEqual([[3, 'written during the burn']])
  expect(library.drawnCaptions(filePath)).toMatchObject([{ startSec: 1, text: 'drawn' }])

  // Of this line the trim to 0..2 leaves 0.05 seconds, too little to read, so it disappears from
  // the clip but must not be lost.
  await write({ startSec: 1.95, endSec: 2.9, text: 'cut to a flicker' })
  await library.trimClip(id, 0, 2)
  await library.setClipMuted(id, true)
  await library.setUserMarkers(id, [{ atSec: 1 }])
  expect(await library.revertClip(id)).toMatchObject({ ok: true })
  expect(readFileSync(filePath).equals(readFileSync(long))).toBe(true)
  // Each line moves back by the 5 seconds that the first trim cut off: 1 to 6, 1.95 to 6.95 and 3
  // to 8. The line at 1 was never in the trimmed clip and keeps its time.
  expect(texts()).toEqual([
    [1, 'cut away'],
    [6, 'drawn'],
    [7, 'cut to a flicker'],
    [8, 'written during the burn'],
  ])
  // The marker was set at 1 in the trimmed and muted clip, which is second 6 of the original.
  expect(current(id)).toMatchObject({ muted: false, markers: [{ atSec: 6 }] })
})

/**
 * Three words of one second each, below a text that has capitals, commas and an "or" of its own.
 * Cutting such a line therefore has to match the words to the text and cannot simply join them.
 */
function spokenLine(startSec: number): ManifestCaption {
  const words = ['one', 'two', 'three'].map((text, place) => {
    return { text, startSec: startSec + place, endSec: startSec + place + 1 }
  })
  return { startSec, endSec: startSec + 3, text: 'One or two, or three', words }
}

test('a line that was cut twice comes back whole, also one that an earlier version left whole', async () => {
  const clip = await listed(long)
  const { id, filePath } = clip
  await library.prepareManifest(clip)
  await library.changeManifest(clip, () => ({ captions: [spokenLine(2), spokenLine(10)] }))
  await library.trimClip(id, 2.5, 13)
  // Seen from the original, the two trims leave 3.2 to 11.5. That cuts the first line, 2 to 5, at
  // its front and the second, 10 to 13, at its end.
  await library.trimClip(id, 0.7, 9)
  const { captions = [] } = library.readManifest(filePath) ?? {}
  // Words that are still partly heard stay, such as the "two" from 3 to 4 of which 0.8 seconds are
  // left, and the commas and "or" between the kept words stay with them.
  expect(captions.map(({ text }) => text)).toEqual(['two, or three', 'One or two,'])
  // The last line gets its full text back while its timed words stay cut. The revert must not add
  // the missing words to it a second time.
  const [first, last] = captions
  if (first && last)
    await library.changeManifest(clip, () => ({ captions: [first, { ...last, text: spokenLine(0).text }] }))
  await library.revertClip(id)
  expect(library.readManifest(filePath)?.captions).toEqual([spokenLine(2), spokenLine(10)])
})

test('a cut line that the player writes anew gets the words back that were cut away', async () => {
  const clip = await listed(long)
  const { id, filePath } = clip
  await library.prepareManifest(clip)
  await library.changeManifest(clip, () => ({ captions: [spokenLine(2)] }))
  // Only 3.2 to 4 is left of the line from 2 to 5, which is most of its middle word.
  await library.trimClip(id, 3.2, 4)
  await library.changeManifest(clip, () => ({ captions: [{ startSec: 0, endSec: 0.8, text: 'TWO!' }] }))
  await library.revertClip(id)
  const texts = library.readManifest(filePath)?.captions.map(({ text }) => text)
  // The player's text replaces just the part that was in the clip. The words before and after it
  // return as lines of their own, since they cannot be merged into a text that was written anew.
  expect(texts).toEqual(['One or', 'TWO!', 'or three'])
})

test('what was written between two trims comes back with the original', async () => {
  const clip = await listed(long)
  const { id, filePath } = clip
  await library.trimClip(id, 2, 18)
  await library.prepareManifest(clip)
  // These times count in the clip as the first trim left it, so 2 seconds are missing at its
  // front.
  const written = [0, 9.95, 12].map((startSec) => ({ startSec, endSec: startSec + 1, text: `at ${startSec}` }))
  await library.changeManifest(clip, () => ({ captions: written }))
  await library.setUserMarkers(id, [{ atSec: 1 }, { atSec: 12 }])
  // The first line keeps 0.95 to 1 and the second 9.95 to 10, while the third lies outside
  // altogether.
  await library.trimClip(id, 0.95, 10)
  expect(library.readManifest(filePath)?.captions).toEqual([]) // what is left of them would only flicker
  await library.revertClip(id)
  // The original never had these lines, so they have to be kept apart from it. Each returns 2
  // seconds later than it was written: 0 to 2, 9.95 to 11.95 and 12 to 14.
  expect(library.readManifest(filePath)?.captions.map(({ startSec }) => startSec)).toEqual([2, 11.95, 14])
  // Markers follow the same rule: 1 becomes 3, and 12 becomes 14 although the second trim had cut
  // it off.
  expect(current(id)?.markers?.map(({ atSec }) => atSec)).toEqual([3, 14])
})

test('a copy made while its clip is trimmed has what belongs to its film', async () => {
  const { id } = await listed(long)
  await library.setUserMarkers(id, [{ atSec: 2 }, { atSec: 12 }])
  // Both start at once, so the copy must not pair the film from before the trim with the markers
  // from after it, or the other way round.
  const [copy, trim] = await Promise.all([library.copyReceivedClip(id), library.trimClip(id, 10, 15)])
  expect([copy.ok, trim.ok]).toEqual([true, true])
  const capturedAt = '2023-11-14T22:13:20.000Z'
  const shown = library.getClips().map((clip) => [clip.durationSec, clip.markers?.length, clip.capturedAt])
  // The default sort compares as text, so the row with 20 comes before the one with 5. The whole
  // film has both markers, the cut from 10 to 15 only the one at 12.
  expect(shown.toSorted()).toEqual([
    [20, 2, capturedAt],
    [5, 1, capturedAt],
  ])
})

test('the microphone changes in steps, and a silent clip has none', async () => {
  const { id, filePath } = await listed(withMic)
  // The film does have a second audio stream, but no manifest names it as the microphone yet.
  expect(await library.setClipMicGain(id, 0.5)).toEqual({ ok: false, message: 'no isolated mic' })
  await player.records.manifests.write(filePath, {
    ...(await seeded(filePath)),
    tracks: { micStreamIndex: 2 },
  })
  // The value comes from outside and is not converted: a number written as text is refused.
  expect(await library.setClipMicGain(id, '1')).toEqual({ ok: false, message: 'invalid gain' })
  // The change is too small to matter, so the call succeeds without touching the file, and no
  // original is stored.
  expect(await library.setClipMicGain(id, 1.02)).toEqual({ ok: true, clipId: id })
  expect(player.records.index.read(NAME)?.original).toBeUndefined()
  expect(await library.setClipMicGain(id, 0.5)).toEqual({ ok: true, clipId: id })
  expect(current(id)).toMatchObject({ micMixGain: 0.5, hasIsolatedMic: true })
  // The original keeps the change from the recorded level of 1, not the level itself: 0.5 - 1 =
  // -0.5.
  expect(player.records.index.read(NAME)?.original?.micGainDelta).toBe(-0.5)
  // What a friend's clip claims must not become noise.
  await library.changeManifest({ id, filePath }, ({ tracks }) => ({ tracks: { ...tracks, micMixGain: 99 } }))
  await library.setClipMicGain(id, 1)
  // The sum falls by 1, from -0.5 to -1.5. That is the step from 2 to 1, so the claimed 99 was
  // held to 2 before it was used.
  expect(player.records.index.read(NAME)?.original?.micGainDelta).toBe(-1.5)
  await library.setClipMuted(id, true)
  // Without sound there is nothing left to mix, so even a valid gain is refused.
  expect(await library.setClipMicGain(id, 1)).toEqual({ ok: false, message: 'audio removed' })
})

/**
 * Returns the seeded manifest without its seeded mark. The result is not stored: a caller that
 * needs it on disk has to write it.
 */
async function seeded(path: string) {
  const manifest = await player.records.manifests.seed(path, { capturedAt: '', durationSec: 2 })
  if (!manifest) throw new Error('no manifest')
  const { seeded: _, ...capture } = manifest.capture
  return { ...manifest, capture }
}

test('a captioned version of a muted clip is silent, too, and sounds like the clip once it is unmuted', async () => {
  const { id, filePath } = await listed(withMic)
  await player.records.manifests.write(filePath, { ...(await seeded(filePath)), tracks: { micStreamIndex: 2 } })
  await library.setClipMicGain(id, 0.5)
  await library.trimClip(id, 0.5, 2)
  // Measured after the gain and the trim but before the mute, at two pitches, so that a wrong mix
  // of the two sounds would show and not only a missing one.
  const before = [440, 880].map((hz) => expect.closeTo(loudnessOf(filePath, hz), 1))
  await library.setClipMuted(id, true)

  // The second round makes a captioned version again after the first one was already unmuted,
  // while the clip itself is still muted.
  for (const _ of ['first', 'second']) {
    const [clip, manifest, burned] = [current(id), library.readManifest(filePath), player.clip('burned.trimming.mp4')]
    if (!clip || !manifest) throw new Error('the clip is not known')
    // The copy of the muted clip plays the part of an export: it has no sound of its own.
    copyFileSync(filePath, burned)
    const path = (await library.addCaptionedCopy(clip, burned, manifest)) ?? ''
    const copy = library.findClipAt(path)
    // The copy needs an original at once, because the sound for a later unmute can come from
    // nowhere else.
    expect([copy, await soundsOf(path)]).toMatchObject([{ muted: true, hasOriginal: true }, 0])
    expect(await library.setClipMuted(copy?.id ?? '', false)).toMatchObject({ muted: false, hasIsolatedMic: true })
    expect([440, 880].map((hz) => loudnessOf(path, hz))).toEqual(before)
  }
  expect(filesBelow(player.folders.clips)).toHaveLength(3)
})

test('joined sections of a muted clip are silent, too, and sound like the clip once they are unmuted', async () => {
  const { id } = await listed(short)
  await library.trimClip(id, 0.5, 2)
  await library.setClipMuted(id, true)
  const heard: string[] = []
  // Looks at the list on each change and collects the clips that are not muted, so it also catches
  // a copy that is shown as audible for only a moment.
  library.onLibraryChanged(() => heard.push(...library.getClips().flatMap((clip) => (clip.muted ? [] : [clip.title]))))

  const sections = [0, 1].map((startSec) => ({ startSec, endSec: startSec + 0.5 }))
  expect(await library.trimClipSections(id, sections)).toMatchObject({ savedCopy: true })
  const { id: joinedId = '', filePath = '' } = library.getClips().find((clip) => clip.id !== id) ?? {}
  // Nothing was ever listed as audible, and the joined film really has no audio stream.
  expect([heard, await soundsOf(filePath)]).toEqual([[], 0])
  await library.setClipMuted(joinedId, false)
  // The sound has to be fetched through both steps, the trim and the joining, and is as loud as in
  // the first sample.
  expect(loudnessOf(filePath, 440)).toBeCloseTo(loudnessOf(short, 440), 1)
  // The working files of the joining are gone from the staging folder.
  expect(filesBelow(player.folders.staging)).toEqual(['reserve'])
})

test('a burned-in camera can be taken out again, and a muted clip stays silent', async () => {
  const { id, filePath } = await listed(short)
  await seeded(filePath)
  const burned = player.clip('burned.trimming.mp4')
  // The film with the microphone stands for the burned one: it has sound and differs from the
  // clip, so a wrong file in its place would be noticed.
  copyFileSync(withMic, burned)
  const layout = { corner: 'top-left', widthPercent: 0.2, marginPercent: 0.02 } as const
  expect(await library.replaceClipWithCameraBurn(filePath, burned, layout)).toBe(true)
  expect(current(id)).toMatchObject({ facecamInClip: true, hasOriginal: true })
  await library.setClipMuted(id, true)

  // The mute came after the camera, so the film from before the burn still has its sound. It must
  // be muted again on its way back.
  expect(await library.removeClipCamera(id)).toEqual({ ok: true, clipId: id })
  expect(current(id)).toMatchObject({ facecamInClip: false, muted: true })
  expect(await soundsOf(filePath)).toBe(0)
  // The mark went together with the picture, so a second try finds nothing to remove.
  expect(await library.removeClipCamera(id)).toEqual({ ok: false, message: 'no camera to remove' })
})

test('a second trim knows the clip as the first one left it', async () => {
  const { id, filePath } = await listed(long)
  const first = library.trimClip(id, 0, 2)
  // Waits until the first trim is really at work, so that the second one is asked for in the
  // middle of it.
  await vi.waitFor(() => expect(anyMediaJobRunning()).toBe(true))
  // A trim is refused while another one runs. Asking again until that answer stops makes this one
  // start as soon as it can after the first.
  const second = vi.waitFor(async () => {
    const trim = await library.trimClip(id, 10, 12)
    expect(trim).not.toMatchObject({ message: 'trim already in progress' })
    return trim
  })
  expect(await first).toMatchObject({ ok: true })
  // The range 10 to 12 fits the film of 20 seconds but not the 2 seconds that are left, so it must
  // be checked against the new length.
  expect(await second).toEqual({ ok: false, message: 'invalid trim range' })
  expect(await readMp4Duration(filePath)).toBeCloseTo(2, 1)
})

test('a cut that leaves nothing to play changes nothing', async () => {
  const damaged = samples.at('damaged.mp4')
  const bytes = readFileSync(short)
  // Counted from the name, a header of version 0 has four bytes each for name, flags, creation and
  // change time. The time scale is therefore at 16 and the duration at 20, and 60 times the scale
  // is 60 seconds.
  const header = bytes.indexOf('mvhd')
  bytes.writeUInt32BE(60 * bytes.readUInt32BE(header + 16), header + 20) // it speaks of a minute
  writeFileSync(damaged, bytes)
  const { id, filePath, durationSec } = await listed(damaged)
  expect(durationSec).toBe(60)
  // The range passes the check against the claimed minute, but there are no pictures at 30
  // seconds. The failure only shows in the finished cut, which must not replace the clip.
  expect(await library.trimClip(id, 30, 40)).toEqual({ ok: false, message: 'trim failed' })
  expect(readFileSync(filePath).equals(bytes)).toBe(true)
  expect(filesBelow(player.folders.clips)).toEqual([NAME])
})

test('deleting a clip stops its edit, which then does not bring it back', async () => {
  const { id, filePath } = await listed(long)
  // Nearly the whole film is kept, which gives the job enough to do to be met while it is running.
  const trim = library.trimClip(id, 0, 19)
  await vi.waitFor(() => expect(anyMediaJobRunning()).toBe(true))
  // A second edit is turned away at once instead of waiting for the first.
  expect(await library.trimClip(id, 0, 5)).toEqual({ ok: false, message: 'trim already in progress' })
  expect(await library.getTrimFilmstrip(id)).toBeNull()
  expect(await library.deleteClip(id)).toBe(true)
  expect(await trim).toMatchObject({ ok: false })
  expect(existsSync(filePath)).toBe(false)
  // Neither the half-made film nor a kept original remains.
  expect(filesBelow(player.folders.clips)).toEqual([])
  expect(library.getClips()).toEqual([])
  await library.stop()
  // Checked after the stop, when an ended edit can no longer add an entry for the deleted clip.
  expect(player.records.index.entries()).toEqual({})
})

test('a clip is not deleted while its drive is away, even if the folder was made anew there', async () => {
  const { id } = await listed(short)
  await library.setClipTitle(id, 'Kept')
  // Moving the folder away makes the file vanish just as an unplugged drive does.
  renameSync(player.folders.clips, player.at('away'))
  mkdirSync(player.folders.formerStaging, { recursive: true })
  // The folder exists again but is empty, so the missing file is no proof that the clip is gone,
  // and its records have to stay.
  expect(await library.deleteClip(id)).toBe(false)
  rmSync(player.folders.clips, { recursive: true })
  renameSync(player.at('away'), player.folders.clips)
  await library.scan()
  // The title is still there once the real folder is back.
  expect(current(id)).toMatchObject({ title: 'Kept' })
})

/**
 * Writing to /dev/full fails as on a full disk. The link takes the place of the temporary file
 * that the index is written to, so storing the index fails while the rest of the disk works.
 */
const fillDisk = () => symlinkSync('/dev/full', player.at('userData', 'kestova-clip-index.json.tmp'))

test.skipIf(process.platform === 'win32')('on a full disk a clip is listed as it is stored', async () => {
  const { id } = await listed(short)
  await library.setClipTitle(id, 'Before')
  fillDisk()
  expect(await library.setClipTitle(id, 'After')).toBeUndefined()
  fillDisk()
  expect(await library.setUserMarkers(id, [{ atSec: 1 }])).toEqual({ ok: false, message: 'markers not saved' })
  fillDisk()
  expect(await library.hideClip(id)).toBe(false)
  // The list must not run ahead of the disk: a title, marker or hidden state that could not be
  // stored would be lost at the next start.
  expect(current(id)).toMatchObject({ title: 'Before' })
  expect(current(id)).not.toHaveProperty('markers')
})

test('clips of another program are copied, never changed', async () => {
  const folder = player.at('Discord')
  const theirs = put(long, join(folder, 'Valorant_2024-05-01_21-13-09.mp4'))
  player.setSettings({ discordClipFolders: [folder] })
  await library.start()
  // The folder is set, but its clips stay out of the list until the player agrees.
  expect(library.getClips()).toEqual([])
  await library.setConsent(true)
  const clip = library.getClips()[0]
  expect(clip).toMatchObject({ title: 'Valorant 2024-05-01 21-13-09', game: 'Valorant', sourceId: 'discord' })
  const id = clip?.id ?? ''
  // The mute can only be a mark here, since the file belongs to another program.
  await library.setClipMuted(id, true)

  // The sections are given out of order and last 1 and 2 seconds, which makes a joined copy of 3.
  const trimmed = await library.trimClipSections(id, [
    { startSec: 10, endSec: 11 },
    { startSec: 2, endSec: 4 },
  ])
  expect(trimmed).toMatchObject({ ok: true, savedCopy: true })
  const copy = library.getClips().find(({ sourceId }) => sourceId === 'kestova')
  // The copy belongs to Kestova and takes over the game and the mute of its source.
  expect(copy).toMatchObject({ game: 'Valorant', muted: true })
  expect(copy?.durationSec).toBeCloseTo(3, 1)

  const adopted = await library.adoptClipForCaptions(id)
  expect(adopted).toMatchObject({ ok: true, copied: true })
  // A second request finds the copy that was made before, so the answer differs only in copied.
  expect(await library.adoptClipForCaptions(id)).toEqual({ ...adopted, copied: false })
  expect(readFileSync(theirs).equals(readFileSync(long))).toBe(true)
  // The other program's folder got no additional file either, neither an original nor a working
  // file.
  expect(filesBelow(folder)).toEqual(['Valorant_2024-05-01_21-13-09.mp4'])
})

test('a cut of a stream runs on from one recording into the next', async () => {
  // The second recording starts a minute after the first, but each has 2 seconds of film. The
  // stream's own time leaves the gap out, so it lasts 4 seconds.
  const segments = ['one.mp4', 'two.mp4'].map((name, index) => ({
    path: put(short, player.at('VODs', name)),
    t0Ms: Date.UTC(2026, 0, 1) + index * 60_000,
    endedMs: null,
    container: 'mp4' as const,
    durationSec: 2,
    sizeBytes: 10,
  }))
  const vod = sampleVod({ segments, gameNames: ['Halo'] })
  const vods = { ...noStreamVods, list: () => [vod], gameSpans: () => [{ offsetMs: 0, name: 'Halo' }] }
  library = player.open({ vods })
  await library.start()
  expect(library.getClips()).toMatchObject([{ id: 'clip-vod-vod-one', durationSec: 4, title: 'Stream Jan 1, 2026' }])

  // Takes the last second of the first file and 1.5 seconds of the next. The time and the title of
  // the cut come from its start, one second into the stream.
  expect(await library.trimClip('clip-vod-vod-one', 1, 3.5)).toMatchObject({ ok: true, savedCopy: true })
  const cut = library.getClips().find(({ sourceId }) => sourceId === 'kestova')
  expect(cut).toMatchObject({
    title: 'Halo - Stream Jan 1, 2026 @ 0:01',
    capturedAt: '2026-01-01T00:00:01.000Z',
    vodCut: true,
  })
  expect(cut?.durationSec).toBeCloseTo(2.5, 1)

  rmSync(segments[0]?.path ?? '')
  await library.scan()
  const left = library.getClips().find(({ vod: stream }) => stream)
  // The second file keeps its place from 2 to 4 although the first is gone. Moving it to 0 would
  // shift each time that is known about the stream.
  expect(left).toMatchObject({ filePath: segments[1]?.path, vod: { files: [{ fromSec: 2, untilSec: 4 }] } })
  // This range lies wholly in the file that is left.
  expect(await library.trimClip('clip-vod-vod-one', 2.5, 4)).toMatchObject({ ok: true, savedCopy: true })
  expect(await library.getTrimFilmstrip('clip-vod-vod-one')).toMatch(/^data:image/)
})

test('a stream can be cut while its import puts another file in place of the recorded one', async () => {
  const streamIn = (name: string) => {
    const path = put(short, player.at('VODs', name))
    return sampleVod({ segments: [{ path, t0Ms: 0, endedMs: 2000, container: 'mp4', durationSec: 2, sizeBytes: 10 }] })
  }
  const [recorded, imported] = [streamIn('recorded.mp4'), streamIn('imported.mp4')]
  let isImporting = false
  let vod = recorded
  const vods = {
    ...noStreamVods,
    // While importing, this hands out the recorded stream one last time and deletes its file in
    // the same step. The caller thus holds a path that has just become wrong and must ask again to
    // find the imported one.
    list() {
      const now = vod
      if (isImporting) {
        vod = imported
        rmSync(recorded.segments[0]?.path ?? '', { force: true })
      }
      return [now]
    },
  }
  library = player.open({ vods })
  await library.start()
  isImporting = true
  expect(await library.trimClip('clip-vod-vod-one', 0, 1)).toMatchObject({ ok: true, savedCopy: true })
})

test('a stream shows new frames once its import has brought another file', async () => {
  const segmentOf = (sample: string, name: string, t0Ms: number, durationSec: number) => {
    const path = put(sample, player.at('VODs', name))
    return { path, t0Ms, endedMs: null, container: 'mp4' as const, durationSec, sizeBytes: 10 }
  }
  let vod = sampleVod({ segments: [segmentOf(short, 'one.mp4', 0, 2)] })
  library = player.open({ vods: { ...noStreamVods, list: () => [vod] } })
  await library.start()
  const frames = () => library.getTrimFilmstrip('clip-vod-vod-one')
  const before = await frames()
  // The stream keeps its id and gets a second file, so its length grows from 2 to 22 seconds.
  vod = { ...vod, segments: [...vod.segments, segmentOf(long, 'two.mp4', 60_000, 20)] }
  await library.scan()
  const after = await frames()
  expect(after).toMatch(/^data:image/)
  // A strip that was remembered by the id alone would still show the old frames.
  expect(after).not.toBe(before)
})

test('a stream keeps the name that the player gave it, until that is taken back', async () => {
  const segment = { path: put(short, player.at('VODs', 'one.mp4')), t0Ms: 0, endedMs: null, sizeBytes: 10 }
  const vod = sampleVod({ segments: [{ ...segment, container: 'mp4', durationSec: 2 }] })
  library = player.open({ vods: { ...noStreamVods, list: () => [vod] } })
  await library.start()
  const title = () => library.getClips()[0]?.title
  const before = title()
  await library.setClipTitle('clip-vod-vod-one', 'New Year')
  // The scan builds the clip anew from the stream, whose own title has not changed, so the
  // player's title must be laid over it again.
  await library.scan()
  expect(title()).toBe('New Year')
  // An empty title takes the player's name away and lets the one from the stream show again.
  await library.setClipTitle('clip-vod-vod-one', '')
  expect(title()).toBe(before)
})

test('a clip is listed once, with the title it was given while its folder was read', async () => {
  player.setSettings({ clipsConsent: 'enabled', clipSourceFolders: [player.at('Videos')] })
  const { id } = await listed(short)
  await library.trimClip(id, 0, 1) // whose original lies below the same folder
  // The scan is not awaited yet, so the title is stored while the folder is being read. What the
  // scan had read before must not overwrite it.
  const scan = library.scan()
  await library.setClipTitle(id, 'Mine')
  await scan
  // The same file is not listed a second time, and neither is the kept original.
  expect(library.getClips()).toMatchObject([{ id, title: 'Mine' }])
})

test('a film in fragments is listed with its length, soon also one that a crash has cut off', async () => {
  const cutOff = player.clip('cut-off.mp4')
  mkdirSync(player.folders.clips, { recursive: true })
  // These flags write an empty movie header first and the film in fragments after it, so the
  // header tells no length. This is what a recorder leaves that writes as it goes.
  const args = ['-v', 'error', '-i', long, '-c', 'copy', '-movflags', 'frag_keyframe+empty_moov', player.clip(NAME)]
  execFileSync(ffmpeg, args)
  writeFileSync(cutOff, readFileSync(player.clip(NAME)).subarray(0, -200)) // without the table of fragments
  await library.start()
  // The complete film has its length at the first listing, while the one that is cut off may get
  // it later.
  expect(clipAt(NAME).durationSec).toBeCloseTo(20, 0)
  const isLong = () => expect(clipAt('cut-off.mp4').durationSec).toBeCloseTo(20, 0)
  // The length is found after the listing, as it takes longer without the table. The wait allows
  // up to 30 seconds for it.
  await vi.waitFor(isLong, 30_000)
  // A new scan must not lose the length that was found.
  await library.scan()
  isLong()
})

test('titles, games and markers are cleaned as they are stored', async () => {
  const { id } = await listed(short)
  // The emoji takes two UTF-16 units, which makes 201 in all. A plain cut at 200 would leave half
  // of it, so it is dropped whole and 199 letters stay.
  expect(await library.setClipTitle(id, `  ${'x'.repeat(199)}😀`)).toMatchObject({ title: 'x'.repeat(199) })
  expect(await library.setClipTitle(id, ' ')).toMatchObject({ title: 'Untitled' })
  // A game name that is too long is refused, whereas a title is shortened.
  expect(await library.setClipGame(id, 'g'.repeat(201))).toBeUndefined()
  expect(await library.setClipGame(id, ' My Game - x64 ')).toMatchObject({ clip: { game: 'My Game - x64' } })
  await library.scan()
  expect(current(id)?.game).toBe('My Game - x64')
  // The first marker is rounded to milliseconds and its label gets single spaces. The others are
  // dropped without an error: before the start, behind the end of 2 seconds, not a number, and no
  // object at all.
  const wanted = [{ atSec: 1.23456, label: '  a   b ' }, { atSec: -1 }, { atSec: 99 }, { atSec: 'x' }, null]
  expect(await library.setUserMarkers(id, wanted)).toEqual({
    ok: true,
    markers: [{ atSec: 1.235, category: 'custom', label: 'a b' }],
  })
})

test('a filmstrip is a picture; windows outside the clip are none', async () => {
  const { id } = await listed(short)
  // Two equal requests at the same time have to give the same picture.
  const [one, two] = await Promise.all([
    library.getFilmstripWindow(id, 0, 1, 3),
    library.getFilmstripWindow(id, 0, 1, 3),
  ])
  expect(one).toMatch(/^data:image\/jpeg;base64,\/9j\//)
  expect(two).toBe(one)
  expect(await library.getTrimFilmstrip(id)).toMatch(/^data:image\/jpeg/)
  // In turn: too many frames, a window without length, a count that is not whole, and a window
  // behind the end of the clip.
  for (const [startSec, endSec, frames] of [
    [0, 1, 49],
    [1, 1, 2],
    [0, 1, 2.5],
    [5, 6, 2],
  ] as const)
    expect(await library.getFilmstripWindow(id, startSec, endSec, frames)).toBeNull()
})

test.each([
  [{ processName: 'halo.exe', isGame: true, windowTitle: 'menu' }, 'Halo'],
  [{ overlayGameName: ' Doom ' }, 'DOOM'],
  [{ processName: 'explorer.exe', windowTitle: 'Files' }, 'Desktop'],
])('a screenshot of %j belongs to %s', async (picture, game) => {
  const screenshot = await library.recordCapture({ pngBase64: 'cGljdHVyZQ==', ...picture })
  // The game may be settled only after the capture was recorded, so the screenshot is looked up
  // again until it fits.
  await vi.waitFor(() => expect(library.screenshots.find(screenshot?.id ?? '')?.game).toBe(game))
})

/**
 * Plays a clip as the page would. The media address is turned into the http form that serveMedia
 * is handed here, and the range asks for bytes 0 to 99, both included, which are 100 bytes.
 */
function play(address: string) {
  const url = new URL(address.replace('kestova-media://media/', 'http://kestova.localhost/media/'))
  return library.serveMedia({ method: 'GET', url, headers: new Headers({ range: 'bytes=0-99' }) })
}

test('only clips may be played, and an original only for its captions', async () => {
  const clip = await listed(short)
  mkdirSync(player.folders.originals, { recursive: true })
  const original = put(short, join(player.folders.originals, NAME))
  writeFileSync(player.at('secret.txt'), 'x')
  // The last path begins inside the clips folder and climbs out of it, so comparing the beginning
  // of a path would not be enough to refuse it.
  for (const path of [original, player.at('secret.txt'), `${player.folders.clips}/../../../secret.txt`])
    expect((await play(mediaUrl(path))).status).toBe(404)
  const response = await play(clip.mediaUrl)
  // 206 is the answer for a part of a file, as the request asked for a range.
  expect(response.status).toBe(206)
  expect(Buffer.from(await response.arrayBuffer()).equals(readFileSync(short).subarray(0, 100))).toBe(true)
})

test.skipIf(process.platform === 'win32')(
  'a link to a film elsewhere is no clip, so nothing is made of it',
  async () => {
    const clip = await listed(short)
    // The link has the ending of a clip and leads to a playable film, so only its being a link can
    // keep it out of the list.
    symlinkSync(short, player.clip('link.mp4'))
    await library.scan()
    expect(library.getClips().map(nameOf)).toEqual([nameOf(clip)])
  },
)

test('the start brings back parked captures and clips that stepped aside, and removes half-made files', async () => {
  const { staging, formerStaging, clips, originals } = player.folders
  // Of the two parked captures, one lies in the present staging folder and one in the former. Both
  // have to move to the clips folder.
  put(short, join(staging, 'kestova-clip-1800000000000.mp4'))
  put(short, join(formerStaging, 'kestova-clip-1800000000001.mp4'))
  put(short, join(formerStaging, 'copied.mp4')) // to another drive, right before the crash
  put(short, join(clips, 'copied.mp4'))
  put(short, join(staging, 'x.trimming.mp4'))
  // This is no film, so it can neither be listed nor be taken for a half-made file. It stays where
  // it is.
  writeFileSync(join(staging, 'cut-off.mp4'), 'no movie')
  // A clip that had stepped aside for its new file gets its old name back, and the original kept
  // for it stays.
  put(short, join(clips, 'aside.mp4.trimbak'))
  put(short, join(clips, 'y.facecam.trimming.mp4'))
  put(short, join(originals, 'aside.mp4'))
  // The game counts for captures from this time on: the one named ...001 belongs to Halo, the one
  // named ...000 is a millisecond too early.
  player.setSettings({ recordedGame: { name: 'Halo', sinceMs: 1_800_000_000_001 } })
  const startedAt = Date.now() + 1000
  library = player.open({ now: () => startedAt })
  // Set after the library was opened, so the parked captures must still be judged by the game that
  // was stored before.
  player.setSettings({ recordedGame: { name: 'Portal', sinceMs: 1_800_000_000_002 } }) // recorded since this start
  // Changed one second after the start, so it belongs to a recording that is still going on and
  // must not be moved.
  utimesSync(put(short, join(staging, 'recorded-now.mp4')), startedAt / 1000 + 1, startedAt / 1000 + 1)
  await library.start()
  const back = ['aside.mp4', 'copied.mp4', 'kestova-clip-1800000000000.mp4', 'kestova-clip-1800000000001.mp4']
  const found = library.getClips().toSorted((a, b) => (a.filePath < b.filePath ? -1 : 1))
  expect(found.map(nameOf)).toEqual(back)
  // In the order of the paths, only the last one was captured late enough for Halo.
  expect(found.map(({ game }) => game)).toEqual(['Kestova', 'Kestova', 'Kestova', 'Halo'])
  expect(filesBelow(clips)).toEqual([join('.originals', 'aside.mp4'), ...back])
  expect(filesBelow(staging)).toEqual(['cut-off.mp4', 'recorded-now.mp4', 'reserve'])
  expect(existsSync(formerStaging)).toBe(false)
})

test('the original of a missing clip is kept for 30 days', async () => {
  const day = 24 * 3600 * 1000
  const original = put(short, join(player.folders.originals, NAME))
  for (const [days, isKept] of [
    [0, true],
    [29, true],
    [31, false],
  ] as const) {
    // No clip of that name exists, only its original. The clock of each new library is moved
    // ahead, so day 29 still keeps it and day 31 does not.
    await player.open({ now: () => Date.now() + days * day }).start()
    expect([days, existsSync(original)]).toEqual([days, isKept])
  }
})

test('what is kept of a clip that was deleted elsewhere goes after 30 days with the clips’ drive', async () => {
  const day = 24 * 3600 * 1000
  const { cameraTracks, manifests } = player.records
  // This clip is never deleted, so the clips folder has something in it whenever the drive is
  // there.
  const other = put(long, player.clip('other.mp4'))
  const clip = put(short)
  const kept = [join(player.folders.originals, NAME), cameraTracks.pathFor(clip)].map((path) => put(short, path))
  await manifests.seed(clip, { capturedAt: '', durationSec: 2 })
  const drive = `${player.folders.clips} elsewhere`
  // Starts and stops a library on the given day, then tells whether the original, the camera track
  // and the manifest still exist, in this order.
  async function start(days: number) {
    const started = player.open({ now: () => Date.now() + days * day })
    await started.start()
    await started.stop()
    return [...kept.map((path) => existsSync(path)), manifests.read(clip) !== undefined]
  }

  await start(0)
  rmSync(clip)
  const [isThere, isGone] = [
    [true, true, true],
    [false, false, false],
  ]
  // This start is the first to miss the clip, and nothing may go yet.
  expect(await start(1)).toEqual(isThere)
  renameSync(player.folders.clips, drive)
  // The original went away with the drive, so only the other two can be checked. They stay on day
  // 40, because a clip cannot be called deleted while its drive is missing.
  expect((await start(40)).slice(1)).toEqual([true, true])
  rmSync(player.folders.clips, { recursive: true }) // made anew meanwhile
  renameSync(drive, player.folders.clips)
  // Forty days after the first start all is still kept: the time without the drive does not count
  // towards the 30 days.
  expect(await start(41)).toEqual(isThere)
  expect(await start(69)).toEqual(isThere)
  // Counted from day 41, when the drive was back, day 69 is the 28th and day 72 the 31st.
  expect(await start(72)).toEqual(isGone)
  expect(existsSync(other)).toBe(true)
})

/** Moves files within the clips folder, as players do. */
function sort(names: Record<string, string>) {
  const moves = Object.entries(names).map(([from, to]) => [player.clip(from), player.clip(to)] as const)
  // All files step aside before the first gets its new name. Otherwise two clips that swap their
  // names would overwrite each other.
  for (const [from] of moves) renameSync(from, `${from}.moving`)
  for (const [from, to] of moves) {
    mkdirSync(dirname(to), { recursive: true })
    renameSync(`${from}.moving`, to)
  }
}

/**
 * Looks a clip up by its place on disk, for tests in which files change names and the titles have
 * to tell which film is which.
 */
const clipAt = (name: string) => {
  const clip = library.getClips().find(({ filePath }) => filePath === player.clip(name))
  if (!clip) throw new Error(`${name} is not listed`)
  return clip
}

test.each(['closed', 'running'])('clips that are sorted and renamed while Kestova is %s stay whole', async (state) => {
  put(short, player.clip('one.mp4'))
  put(long, player.clip('two.mp4'))
  put(withMic, player.clip('hidden.mp4'))
  await library.start()
  await library.hideClip(clipAt('hidden.mp4').id)
  for (const name of ['one.mp4', 'two.mp4']) {
    const { id, filePath } = clipAt(name)
    // The title repeats the first name of the file, so that it still tells the films apart once
    // they are renamed.
    await library.setClipTitle(id, name)
    await library.setUserMarkers(id, [{ atSec: 1.5 }])
    await library.trimClip(id, 1, 2)
    await player.records.ledger.link(filePath, `cloud-${name}`)
  }
  await library.setClipMuted(clipAt('two.mp4').id, true)

  // Closed, the library can only compare at its next start; running, it has to follow the moves as
  // they happen.
  if (state === 'closed') await library.stop()
  // one.mp4 takes the name of two.mp4, so records that were found by name alone would land on the
  // wrong film.
  sort({ 'one.mp4': 'two.mp4', 'two.mp4': 'Best/one.mp4', 'hidden.mp4': 'Best/hidden.mp4' })
  if (state === 'closed') {
    library = player.open()
    await library.start()
  }
  // The marker was set at 1.5 and the trim began at 1.
  const known = { markers: [{ atSec: 0.5 }], hasOriginal: true }
  const [one, two] = ['one.mp4', 'two.mp4'].map((title) => ({ ...known, title, cloudClipId: `cloud-${title}` }))
  await vi.waitFor(() => {
    expect(clipAt('two.mp4')).toMatchObject({ ...one, muted: false })
    expect(clipAt('Best/one.mp4')).toMatchObject({ ...two, muted: true })
  })
  // The hidden clip was moved, too, and must not turn up again under its new path.
  expect(library.getClips()).toHaveLength(2)
  for (const [name, original] of [
    ['two.mp4', short],
    ['Best/one.mp4', long],
  ] as const) {
    // The originals have to follow as well: each film gets its own back and not the one kept under
    // its present name.
    expect(await library.revertClip(clipAt(name).id)).toMatchObject({ ok: true })
    expect(readFileSync(player.clip(name)).equals(readFileSync(original))).toBe(true)
  }
})

test('a clip that is moved in the middle of an edit is not edited, and keeps what is known of it', async () => {
  const { id, filePath } = await listed(long)
  await library.setClipTitle(id, 'Mine')
  const trim = library.trimClip(id, 0, 19)
  await vi.waitFor(() => expect(anyMediaJobRunning()).toBe(true))
  sort({ [NAME]: 'Best/clip.mp4' })
  // When the cut is done, its clip is no longer at the old path, so there is nothing that it may
  // replace.
  expect(await trim).toMatchObject({ ok: false })
  await vi.waitFor(() => expect(library.getClips()).toMatchObject([{ title: 'Mine', hasOriginal: false }]))
  // The edit leaves no file at the old place and no original for a clip that was not changed after
  // all.
  expect(filesBelow(player.folders.clips)).toEqual([join('Best', 'clip.mp4')])
  expect(existsSync(filePath)).toBe(false)
})

test('a copy takes over what was known of its clip once that is deleted', async () => {
  const [clip, copy] = [put(short), put(short, player.clip('Best/copy.mp4'))]
  // Equal contents and equal times leave only the path to tell the two files apart.
  for (const path of [clip, copy]) utimesSync(path, 1_700_000_000, 1_700_000_000)
  await library.start()
  await library.setClipTitle(clipAt(NAME).id, 'Mine')
  // As long as the first clip exists, its title is its own, however much the copy resembles it.
  expect(clipAt('Best/copy.mp4').title).toBe('Untitled')
  rmSync(clip)
  await library.scan()
  expect(library.getClips()).toMatchObject([{ filePath: copy, title: 'Mine' }])
})

test('an edit or a press of "delete" spares a clip that has just got another one’s name', async () => {
  put(short, player.clip('one.mp4'))
  put(long, player.clip('two.mp4'))
  await library.start()
  const { id } = clipAt('two.mp4')
  await library.trimClip(id, 5, 8)
  // Both changes are asked for right after the files swapped names, without a scan in between. The
  // id still means the long film, while the short one now lies at its path.
  for (const change of [() => library.trimClip(id, 0, 1), () => library.deleteClip(id)]) {
    sort({ 'one.mp4': 'two.mp4', 'two.mp4': 'one.mp4' })
    await change()
    expect(readFileSync(player.clip('two.mp4')).equals(readFileSync(short))).toBe(true)
    // Swaps the files back and scans, so that the next change starts from the same state.
    sort({ 'one.mp4': 'two.mp4', 'two.mp4': 'one.mp4' })
    await library.scan()
  }
  // The original kept for the trimmed clip has survived both rounds.
  expect(await library.revertClip(id)).toMatchObject({ ok: true })
  expect(readFileSync(player.clip('two.mp4')).equals(readFileSync(long))).toBe(true)
})

test('two clips of one name in two folders have nothing in common', async () => {
  put(short, player.clip('A/clip.mp4'))
  put(long, player.clip('B/clip.mp4'))
  await library.start()
  const [one, other] = [clipAt('A/clip.mp4').id, clipAt('B/clip.mp4').id]
  await library.setClipTitle(other, 'Other')
  await library.setUserMarkers(other, [{ atSec: 5 }])
  await library.setClipTitle(one, 'One')
  await library.setUserMarkers(one, [{ atSec: 1 }])
  // From here on one clip gets a kept original, a mute and then a deletion. With anything stored
  // by the bare name, one of these would reach the other clip.
  await library.trimClip(one, 0.5, 2)
  await library.setClipMuted(one, true)
  await library.deleteClip(one)
  await library.scan()
  expect(library.getClips()).toMatchObject([{ title: 'Other', markers: [{ atSec: 5 }], muted: false }])
})

test('a clip in a folder takes over what was kept under its bare name', async () => {
  // The index, the manifest and the original are all stored for the bare name, while the clip
  // itself lies in a folder below.
  const original = { savedAt: '2023-11-14T22:13:20.000Z' }
  const clips = { [NAME]: { title: 'Mine', original } }
  writeFileSync(player.at('userData', 'kestova-clip-index.json'), JSON.stringify({ version: 1, clips }))
  await player.records.manifests.seed(player.clip(NAME), { capturedAt: '', durationSec: 9 })
  await player.records.manifests.patch(player.clip(NAME), { captions: [{ startSec: 0, endSec: 1, text: 'Wow' }] })
  put(long, join(player.folders.originals, NAME))
  put(short, player.clip(`Best/${NAME}`))
  await library.start()
  // One value from each store shows that all three were taken over: the title from the index, the
  // caption from the manifest, and the original.
  expect(library.getClips()).toMatchObject([{ title: 'Mine', captionCount: 1, hasOriginal: true }])
})

test('what is written about a clip while its new file takes its place stays', async () => {
  const { id, filePath } = await listed(long)
  await library.setUserMarkers(id, [{ atSec: 6 }])
  const trim = library.trimClip(id, 5, 10)
  // Gives way to other work again and again until the file is gone from its path, to hit the short
  // time between the old film and the new one.
  while (existsSync(filePath)) await otherWork() // it steps aside for a moment
  // The marker is meant in the seconds of the film that is still listed. It has to be moved by the
  // trim's start, 7 - 5 = 2, although it came after the cut was made.
  await Promise.all([library.setUserMarkers(id, [{ atSec: 7, label: 'late' }]), library.setClipGame(id, 'Halo')])
  expect(await trim).toMatchObject({ ok: true })
  expect(current(id)).toMatchObject({ game: 'Halo', markers: [{ atSec: 2, label: 'late' }] })
  // The manifest must get the same late changes as the list.
  expect(player.records.manifests.read(filePath)).toMatchObject({ game: { name: 'Halo' }, moments: [{ atSec: 2 }] })
})

test.each(['staging', 'formerStaging'] as const)(
  'an edit that a locked file has stopped half-way is finished before the next listing, from the folder "%s"',
  async (folder) => {
    const { filePath } = await listed(short)
    const journals = player.folders[folder]
    // The new film lies in the folder under test, while the journal below names .staging in both
    // runs. It therefore has to be found in either folder.
    put(withMic, join(journals, 'next.trimming.mp4'))
    // This is the state in which the edit stopped: the clip has stepped aside, but the new film
    // has not taken its place.
    renameSync(filePath, `${filePath}.trimbak`)
    const journal = { clip: NAME, next: '.staging/next.trimming.mp4', facts: { markers: [{ atSec: 1 }] } }
    // The name of the journal has to match the one that the library forms: the first 16 hex digits
    // of the SHA-1 of the clip's name.
    const name = createHash('sha1').update(NAME).digest('hex').slice(0, 16)
    writeFileSync(join(journals, `edit-${name}.json`), JSON.stringify(journal))
    await library.scan()
    expect(library.getClips().map(nameOf)).toEqual([NAME])
    // The edit is carried through and not taken back, so the clip has the contents of the new
    // film.
    expect(readFileSync(filePath).equals(readFileSync(withMic))).toBe(true)
    // The file that stepped aside is gone, too.
    expect(filesBelow(player.folders.clips)).toEqual([NAME])
  },
)

test('a renamed file keeps its link to the cloud; another account sees none', async () => {
  const { filePath } = await listed(short)
  await player.records.ledger.link(filePath, 'cloud-1')
  await library.scan()
  expect(library.getClips()).toMatchObject([{ cloudClipId: 'cloud-1' }])
  renameSync(filePath, player.clip('renamed.mp4'))
  await library.scan()
  // The link follows the file to its new name, although it was stored for the old one.
  expect(library.getClips()).toMatchObject([{ cloudClipId: 'cloud-1' }])
  const id = library.getClips()[0]?.id ?? ''
  await library.trimClip(id, 0, 1)
  // The clip is still linked after the trim, but the film in the cloud is no longer the same,
  // which cloudStale tells.
  expect(current(id)).toMatchObject({ cloudClipId: 'cloud-1', cloudStale: true })
})
