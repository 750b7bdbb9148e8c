/*
 * Runs the recording scan on small files that ffmpeg makes on the spot, with models from a test
 * helper in place of real ones. `recordingOf` makes a tone with loud bursts, `scanWith` builds a
 * scan around a fresh classifier, and the tests look at the moments that come out. The last test
 * checks only how `rowStarts` divides samples into rows.
 */
import { execFileSync } from 'node:child_process'
import { join } from 'node:path'
import { afterEach, expect, test } from 'vitest'
import { newTempFolder } from '../../files/test/temp-folder.ts'
import { ffmpegPath } from '../../media/test/clips.ts'
import { sampleVod } from '../vods/test/sample-vod.ts'
import { createRecordingScan } from './recording-scan.ts'
import { createSocialClassifier, type SocialClassifier } from './social-classifier.ts'
import { rowStarts } from './social-worker.ts'
import { soundModels } from './test/sound-models.ts'

const LAUGHTER = 13
/** What a tone of ffmpeg's measures as it comes. */
const TONE_LUFS = -21.1

let classifier: SocialClassifier
afterEach(() => classifier.stop())

/**
 * Turns a wanted loudness into a volume factor: -20 is 1.1 dB above the plain tone, so 10 ** (1.1
 * / 20) = 1.14, and -45 gives about 0.064.
 */
const gain = (lufs: number) => 10 ** ((lufs - TONE_LUFS) / 20)

/** A tone that is loud for a second at each of these times, and quiet else. */
function recordingOf(durationSec: number, burstsSec: readonly number[], burstLufs = -20) {
  const path = join(newTempFolder('social'), 'stream.mp4')
  // The terms are 1 inside their burst and 0 outside, so their sum is true during any of them.
  const isLoud = burstsSec.map((sec) => `between(t,${sec},${sec + 1})`).join('+')
  // Without `eval=frame` ffmpeg would work out the volume once, and the tone would not change. The
  // quotes keep the commas of the expression from ending the filter.
  const volume = `volume='if(${isLoud},${gain(burstLufs)},${gain(-45)})':eval=frame`
  const sound = `sine=f=1000:r=48000:d=${durationSec},${volume}`
  execFileSync(ffmpegPath, ['-v', 'error', '-f', 'lavfi', '-i', sound, '-c:a', 'aac', path])
  return sampleVod({ segments: [{ path, t0Ms: 0, endedMs: null, container: 'mp4', sizeBytes: 1, durationSec }] })
}

/**
 * A local scan must not get here; if it did, the rejection would fail the test.
 */
const noCloud = () => () => Promise.reject(new Error('nobody is there'))
const scanWith = (models: Parameters<typeof soundModels>[1]) => {
  classifier = createSocialClassifier(soundModels(newTempFolder('models'), models))
  return createRecordingScan({
    findObstacle: () => undefined,
    ffmpegPath: () => ffmpegPath,
    classifier,
    hearInCloud: noCloud,
    isStreaming: () => false,
  })
}
const { signal } = new AbortController()

test('of five outbursts in nine minutes, the first three are kept, one of them as hype', async () => {
  const vod = recordingOf(540, [60, 150, 240, 330, 420])
  const shares: number[] = []
  const found = await scanWith({}).findMoments(vod, 'local', signal, (share) => shares.push(share))
  expect(found.moments.map(({ category, offsetMs }) => [category, Math.round(offsetMs / 1000)])).toEqual([
    ['hype', 60],
    ['chatter', 150],
    ['chatter', 240],
  ])
  expect(found.laughterChecked).toBe(true) // as far as this build can
  // The last window starts about a second before the end, so the last share is near 1 but not
  // exactly 1.
  expect([shares[0], shares.at(-1)]).toEqual([0, expect.closeTo(1, 1)])
})

test.each([
  ['keeps a long one', [5, 6, 7, 8], ['laughter']],
  ['drops a short one', [5], []],
])('one model finds a laugh, and the other %s', async (_, burstsSec, categories) => {
  // Each burst lasts a second, so 5, 6, 7 and 8 join into one loud stretch of four seconds, while
  // 5 alone stays a single second.
  const vod = recordingOf(20, burstsSec, -14)
  const scan = scanWith({ soundClass: LAUGHTER, withLaughter: true })
  const { moments, laughterChecked } = await scan.findMoments(vod, 'local', signal, () => {})
  expect([moments.map(({ category }) => category), laughterChecked]).toEqual([categories, true])
})

test('a recording without sound has nothing to laugh about', async () => {
  const path = join(newTempFolder('social'), 'silent.mp4')
  execFileSync(ffmpegPath, ['-v', 'error', '-f', 'lavfi', '-i', 'color=s=64x64:r=5:d=2', path])
  const segment = { path, t0Ms: 0, endedMs: null, container: 'mp4' as const, sizeBytes: 1, durationSec: 2 }
  const found = await scanWith({}).findMoments(sampleVod({ segments: [segment] }), 'local', signal, () => {})
  // A file without a sound track is skipped by the listening but still named in `segments`, so it
  // counts as scanned.
  expect(found).toEqual({ moments: [], laughterChecked: true, segments: [path] })
})

// The last row ends where the sound ends: 5 seconds need a second row from 1 to 5, and 10 seconds
// are covered by rows that start two seconds apart, the last at 6. Sound shorter than a row still
// gets one.
test.each([
  [3, [0]],
  [4, [0]],
  [5, [0, 1]],
  [10, [0, 2, 4, 6]],
])('the laughter model hears %i seconds in rows of four', (seconds, starts) => {
  expect(rowStarts(seconds * 16_000).map((start) => start / 16_000)).toEqual(starts)
})
