/*
 * Runs clip manifests through their whole life: parsing what a file holds, cutting a clip out of a
 * longer one, and patching or reading the files on disk. The tests of parsing and cutting work on
 * plain objects, and they parse before they cut, as the cut expects a cleaned manifest. The tests
 * of the store at the end write real JSON files into a temporary folder, one per clip, named after
 * the clip with ".json" added. Those tests share the folder's path but not its contents, which are
 * removed after each test.
 */
import { mkdtempSync, readFileSync, rmSync, writeFileSync, mkdirSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { afterEach, expect, test } from 'vitest'
import { clipTimeWindow } from './capture-manifest.ts'
import { sliceManifest } from './cut-manifest.ts'
import { createClipManifests } from './manifest-store.ts'
import { parseClipManifest } from './parse-manifest.ts'

/**
 * Throws instead of returning undefined, so that the tests can use the result without a check. The
 * fixed path is where the expected clipBasename "new.mp4" comes from.
 */
const parse = (stored: object) => {
  const manifest = parseClipManifest(stored, '/clips/new.mp4')
  if (!manifest) throw new Error('no manifest')
  return manifest
}

// One fault per value: the stream index "2" is a string, gain 1 is left out, and a camera without
// a file is no track. Of the moments, only the first has both a known category and a numeric time;
// its source "obs" falls back to "gep-event". The first caption loses its words, as the single one
// has no end, and the third ends later than a day.
test('a stored manifest is cleaned, and foreign fields ride along', () => {
  expect(
    parse({
      manifestVersion: 1,
      clipBasename: 'old.mp4',
      extra: { kept: true },
      tracks: { micMixGain: 1, micStreamIndex: '2', facecam: { file: '' } },
      moments: [
        { atSec: 1, category: 'kill', source: 'obs', context: { self: 'me', map: 'dust', list: [] } },
        { atSec: 2, category: 'headshot' },
        { atSec: '3', category: 'kill' },
      ],
      captions: [
        { startSec: 0, endSec: 1, text: '', words: [{ startSec: 0 }] },
        { text: 'no time' },
        { startSec: 0, endSec: 1e300, text: 'for ever' },
      ],
      captionStyle: { look: ['shadow', 'outline'], fontWeight: 550, bold: true, color: 'red', preset: 'karaoke' },
      captionsBurnedIn: 'yes',
    }),
  ).toEqual({
    extra: { kept: true },
    manifestVersion: 2,
    clipBasename: 'new.mp4',
    capture: { capturedAt: '', durationSec: 0, origin: 'manual' },
    tracks: {},
    moments: [{ atSec: 1, category: 'kill', source: 'gep-event', context: { map: 'dust' } }],
    captions: [{ startSec: 0, endSec: 1, text: '' }],
    captionStyle: { look: ['outline', 'shadow'], fontWeight: 700, preset: 'bold-pop' },
  })
  // An array isn't a record, so there is no manifest at all rather than one full of defaults.
  expect(parseClipManifest([], 'x')).toBeUndefined()
})

// The window 5 to 20 becomes 0 to 15. The caption from 4 to 6 is left with 0 to 1 and the word
// "b", as "a" ended at 4.5.
test('a cut moves captions, moments and the camera with it', () => {
  const manifest = parse({
    captions: [
      {
        startSec: 4,
        endSec: 6,
        text: 'a b',
        words: [
          { startSec: 4, endSec: 4.5, text: 'a' },
          { startSec: 5, endSec: 6, text: 'b' },
        ],
      },
      { startSec: 3, endSec: 5, text: 'before' },
    ],
    moments: [
      { atSec: 20, category: 'goal' },
      { atSec: 20.1, category: 'goal' },
    ],
    tracks: { facecam: { file: 'cam.mp4', offsetSec: 3 } },
  })
  // Both edges are tested: a caption that ends exactly at 5 is gone, while a moment exactly at 20
  // stays, at 15.
  const cut = sliceManifest(manifest, 5, 20)
  expect(cut.captions).toEqual([{ startSec: 0, endSec: 1, text: 'b', words: [{ startSec: 0, endSec: 1, text: 'b' }] }])
  expect(cut.moments.map(({ atSec }) => atSec)).toEqual([15])
  // The camera started 3 s into the clip, so a cut at 5 begins 2 s into its recording: offset 0,
  // inSec 2. A cut at 1 comes before the camera, which leaves 3 - 1 = 2 s of offset and no inSec.
  expect(cut.tracks.facecam).toEqual({ file: 'cam.mp4', offsetSec: 0, inSec: 2 })
  expect(sliceManifest(manifest, 1, 20).tracks.facecam).toEqual({ file: 'cam.mp4', offsetSec: 2 })
})

/**
 * Parses its input each time, so the result of one cut can be put in again as the stored captions
 * of the next. Times in the result count from the start of the window.
 */
const captionsIn = (captions: object[], ...window: [number, number]) =>
  sliceManifest(parse({ captions }), ...window).captions

// The words end at 1.4, 1.9 and 2.5, but the line stays until 3. From 1.45 on, "nice" is over, and
// what was written up to it goes too. Until 1.7, "shot" has begun and is kept, while "gg" at 2 is
// not. From 2.6 on, no word is left to hear, and so no caption.
test.each([
  ['the words that are heard, as they were written', 1.45, 9, 'clean\nshot!  GG'],
  ['the beginning of a line', 0, 1.7, 'Oh! Nice, clean\nshot!'],
  ['a line whole', 1, 9, 'Oh! Nice, clean\nshot!  GG'],
  ['nothing of a line while it only stays on the screen', 2.6, 9, undefined],
])('a cut shows %s', (_, startSec, endSec, text) => {
  const words = [
    { text: 'nice', startSec: 1, endSec: 1.4 },
    { text: 'shot', startSec: 1.5, endSec: 1.9 },
    { text: 'gg', startSec: 2, endSec: 2.5 },
  ]
  const caption = { startSec: 1, endSec: 3, text: 'Oh! Nice, clean\nshot!  GG' }
  const cut = captionsIn([{ ...caption, words }], startSec, endSec)
  expect(cut[0]?.text).toBe(text)
  // Two cuts must give the same text as one. The first begins at 0.7, so the second window moves
  // back by 0.7; for the row that starts at 0 it begins at -0.7.
  expect(captionsIn(captionsIn([{ ...caption, words }], 0.7, 9), startSec - 0.7, endSec - 0.7)[0]?.text).toBe(text)
  // Without timed words there is nothing to divide the text by, so it stays whole in each of these
  // windows.
  expect(captionsIn([caption], startSec, endSec)[0]?.text).toBe(caption.text)
})

// Only "nice" has a time of its own; the other three words share what is left of the line, up to
// 3. Cutting the line's end at 2.6 first must not change which of them fall between 1.75 and 2.2.
test('words that the player wrote keep their time when the end of their line is cut away', () => {
  const words = [{ text: 'nice', startSec: 1, endSec: 1.4 }]
  const captions = [{ startSec: 1, endSec: 3, text: 'Nice one, mate, really', words }]
  expect(captionsIn(captions, 1.75, 2.2)[0]?.text).toBe('one, mate,')
  expect(captionsIn(captionsIn(captions, 0, 2.6), 1.75, 2.2)[0]?.text).toBe('one, mate,')
})

// With the recorder's start and length, the window is 10,000 to 10,000 + 30,000, and the other two
// values don't count. Without them it ends at the hotkey: 100,000 - 20 * 1000 = 80,000. A length
// of 0 gives no window.
test('a new clip shows what the recorder says, else the time before the hotkey', () => {
  const timing = { startTimeEpochMs: 10_000, replayDurationMs: 30_000, finalDurationSec: 40, hotkeyPressMs: 0 }
  expect(clipTimeWindow(timing)).toEqual({ startMs: 10_000, endMs: 40_000, anchoredToRecorder: true })
  const guessed = clipTimeWindow({ finalDurationSec: 20, hotkeyPressMs: 100_000 })
  expect(guessed).toEqual({ startMs: 80_000, endMs: 100_000, anchoredToRecorder: false })
  expect(clipTimeWindow({ finalDurationSec: 0, hotkeyPressMs: 1 })).toBeUndefined()
})

/**
 * Made once, when the module loads, but removed after each test. A test that writes here must
 * therefore create its folders again, with "recursive" for both levels.
 */
const userData = mkdtempSync(join(tmpdir(), 'kestova-manifests-'))
afterEach(() => rmSync(userData, { recursive: true, force: true }))

test('patches that come together are all kept, and foreign fields with them', async () => {
  const folder = join(userData, 'kestova-manifests')
  const file = join(folder, 'clip.mp4.json')
  mkdirSync(folder, { recursive: true })
  writeFileSync(file, JSON.stringify({ extra: 1, captions: [] }))
  const manifests = createClipManifests({ userData, folders: { clips: '/clips' } })
  // Neither patch waits for the other, so each must build on the other's result instead of on the
  // file as it was at first. One names the clip by its path and one by its name alone; both mean
  // the same manifest.
  await Promise.all([
    manifests.patch('/clips/clip.mp4', { captions: [{ startSec: 0, endSec: 1, text: 'typed' }] }),
    manifests.patch('clip.mp4', { captionStyle: { italic: true } }),
  ])
  expect(JSON.parse(readFileSync(file, 'utf8'))).toMatchObject({
    extra: 1,
    captions: [{ text: 'typed' }],
    captionStyle: { italic: true },
  })
})

// The voice file lies inside userData but is never written, so its place is what counts here and
// not whether it exists. The manifest itself is still read; only the tracks that point elsewhere
// are missing from it.
test('a manifest names no files but those that Kestova keeps', () => {
  const folder = join(userData, 'kestova-manifests')
  const voice = join(userData, 'voice.wav')
  mkdirSync(folder, { recursive: true })
  const file = '//server/share/film.mp4'
  for (const [name, tracks] of Object.entries({
    foreign: { micSidecarWav: file, facecam: { file } },
    own: { micSidecarWav: voice },
  }))
    writeFileSync(join(folder, `${name}.mp4.json`), JSON.stringify({ tracks }))
  const manifests = createClipManifests({ userData, folders: { clips: '/clips' } })
  expect(['foreign.mp4', 'own.mp4'].map((clip) => manifests.read(clip)?.tracks)).toEqual([{}, { micSidecarWav: voice }])
})
