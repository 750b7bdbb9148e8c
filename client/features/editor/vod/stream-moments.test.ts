/*
 * Tests how a recording's own moments and the service's are merged into one list, and how that
 * list becomes marks on a lane. The merging tests compare ids and offsets, and the marking tests
 * use simple scales so that positions can be worked out by hand.
 */
import { expect, test } from 'vitest'
import type { VodMoment, VodRecord } from '../../../../shared/records/vod.ts'
import { marksOf, secPerPixel } from './moment-marks.ts'
import { sampleStream } from './sample-stream.ts'
import { mergeMoments, type StreamMoment } from './stream-moments.ts'

const goal = (sec: number): VodMoment => ({
  externalId: `goal-${sec}`,
  atMs: 0,
  offsetMs: sec * 1000,
  category: 'goal',
  source: 'gep',
})
const idsOf = (vod: VodRecord, ...more: Parameters<typeof mergeMoments>[1][]) =>
  mergeMoments(vod, ...more).map(({ id }) => id)

const noted = (externalId: string, sec: number, source: 'TWITCH_MARKER' | 'SOCIAL' = 'TWITCH_MARKER') => ({
  externalId,
  offsetMs: sec * 1000,
  source,
  kind: 'marker',
  label: null,
})

test('a goal that the game reports again within three seconds counts once', () => {
  // The goal at 2 s is dropped as a repeat of the one at 0. The goal at 4 s stays although it is
  // only 2 s after the dropped one: the three seconds count from the last goal that was kept.
  expect(idsOf(sampleStream({ moments: [0, 2, 4].map(goal) }))).toEqual(['goal-0', 'goal-4'])
})

test('the service’s moments are shown where they were recorded, and left out if they weren’t', () => {
  // The segments cover 10 to 30 s and 60 to 80 s of the stream, and the recording joins them. A
  // marker at 15 s is therefore at 5 s, one at 65 s at 20 + 5 = 25 s, and one at 45 s falls into
  // the gap.
  const t0Ms = 1_000_000
  const segment = { path: '', container: 'mp4' as const, sizeBytes: 1, endedMs: null }
  const vod = sampleStream({
    streamStartedMs: t0Ms,
    segments: [
      { ...segment, t0Ms: t0Ms + 10_000, durationSec: 20 },
      { ...segment, t0Ms: t0Ms + 60_000, durationSec: 20 },
    ],
    pins: [{ id: 'pin', offsetSec: 1, label: 'Mine' }],
    momentLabels: { late: 'Named' },
    socialScan: { state: 'done' },
  })
  const moments = mergeMoments(vod, [
    noted('early', 15),
    noted('between', 45),
    noted('late', 65),
    noted('laugh', 66, 'SOCIAL'),
  ])
  expect(moments.map(({ id, offsetSec, label }) => [id, offsetSec, label])).toEqual([
    ['pin', 1, 'Mine'],
    ['early', 5, undefined],
    ['late', 25, 'Named'],
  ])
})

const kill = (sec: number): StreamMoment => ({ id: `kill-${sec}`, offsetSec: sec, source: 'gep', category: 'kill' })

// At one second per pixel a single mark is 14 wide and a shared one with up to two digits 28. 100
// and 110 merge at 105; 122 is only 17 away from that, less than the 14 + 7 needed, so it joins
// and the mark moves to 111. At the ends, half a width of 7 gives 7 and 993.
test.each([
  [
    'stand alone where there is room',
    [100, 120],
    [
      [1, 100],
      [1, 120],
    ],
  ],
  [
    'share a mark where they would touch',
    [100, 110, 200],
    [
      [2, 105],
      [1, 200],
    ],
  ],
  [
    'are never hidden by the count beside them',
    [100, 110, 122, 200],
    [
      [3, 111],
      [1, 200],
    ],
  ],
  [
    'stand wholly inside the lane',
    [0, 1000],
    [
      [1, 7],
      [1, 993],
    ],
  ],
])('moments %s', (_, seconds, expected) => {
  const marks = marksOf(seconds.map(kill), { secPerPx: 1, durationSec: 1000 })
  expect(marks.map(({ moments, atSec }) => [moments.length, atSec])).toEqual(expected)
})

test('a thousand moments of several kinds are drawn as separate marks without losing any', () => {
  const moments = Array.from({ length: 1000 }, (_, n) => ({
    ...kill(n * 21.6),
    category: ['kill', 'ace', 'goal'][n % 3] ?? '',
  }))
  // One pixel covers 27 s, so moments 21.6 s apart are only 0.8 pixels from each other and have to
  // share marks.
  const marks = marksOf(moments, { secPerPx: secPerPixel(21_600, 800), durationSec: 21_600 })
  expect(marks.length).toBeGreaterThan(10)
  // The moments of all marks, joined in order, must equal the input, which rules out lost,
  // repeated and reordered ones.
  expect(marks.flatMap(({ moments: held }) => held)).toEqual(moments)
  const pixels = marks.map(({ atSec }) => atSec / 27)
  // 28 pixels is the width of a mark with a two-digit count, so centres further apart than that
  // leave room between such marks.
  expect(Math.min(...pixels.slice(1).map((x, place) => x - (pixels[place] ?? 0)))).toBeGreaterThan(28)
})
