/*
 * Checks each step from log lines to finished moments: reading loudness, finding lifts, naming
 * what made them loud, limiting how many are kept, and letting a second model overrule. The
 * helpers build frames, windows and lifts by hand, so the cases can sit right at the thresholds of
 * the code under test.
 */
import { expect, test } from 'vitest'
import type { SocialCategory, SocialMoment } from '../../../shared/records/vod.ts'
import { createLoudnessReader, findLoudnessLifts, type LoudnessFrame, type LoudnessLift } from './loudness.ts'
import { confirmLaughter, detectSocialMoments } from './social-moments.ts'
import { soundScoresOf, type SoundScores, type SoundWindow } from './sound-scores.ts'

const MINUTE_MS = 60_000
/**
 * With no class scores at all, each kind comes out as 0, so a window built on this holds only what
 * its case adds.
 */
const silence = soundScoresOf([])

/** A frame each 100 ms; loud where one of the bursts is. */
const framesWith = (bursts: readonly { atMs: number; untilMs: number; lufs?: number }[], lengthMs = MINUTE_MS) =>
  Array.from({ length: lengthMs / 100 }, (_, index): LoudnessFrame => {
    // Both ends of a burst count as loud: one from 10,000 to 10,600 fills seven frames.
    const offsetMs = index * 100
    const burst = bursts.find(({ atMs, untilMs }) => atMs <= offsetMs && offsetMs <= untilMs)
    return { offsetMs, lufs: burst ? (burst.lufs ?? -20) : -45 }
  })

/** One after another from there on, each of a second. */
const windowsFrom = (offsetMs: number, scores: readonly Partial<SoundScores>[]): SoundWindow[] =>
  scores.map((each, index) => ({
    offsetMs: offsetMs + index * 1000,
    durationMs: 1000,
    scores: { ...silence, ...each },
  }))

/**
 * Lasts exactly the 2,000 ms that talk needs, and its zero `overUsualPeak` keeps the easier ways
 * to hype closed unless a case opens them.
 */
const lift = (facts: Partial<LoudnessLift> = {}): LoudnessLift => ({
  startMs: 10_000,
  endMs: 12_000,
  peakLift: 10,
  overUsualPeak: 0,
  ...facts,
})

test('the log tells how loud each moment was', () => {
  const read = createLoudnessReader(5000)
  const lines = [
    'lavfi.r128.M=-20.1',
    '[Parsed_ametadata_3 @ 0x5] frame:1 pts:4800 pts_time:0.1',
    '[Parsed_ametadata_3 @ 0x5] lavfi.r128.M=-23.4',
    'pts_time:0.2',
    'lavfi.r128.M=-inf',
    'lavfi.r128.M=-120.7',
    'lavfi.r128.M=0.000',
  ]
  // The reader keeps the last `pts_time` it saw. Before one it has nothing to say; afterwards 5000
  // + 100 gives 5100, and the three values behind 0.2 share 5200. Both `-inf` and -120.7 come out
  // as the floor of -70.
  expect(lines.map(read)).toEqual([
    undefined,
    undefined,
    { offsetMs: 5100, lufs: -23.4 },
    undefined,
    { offsetMs: 5200, lufs: -70 },
    { offsetMs: 5200, lufs: -70 },
    { offsetMs: 5200, lufs: 0 },
  ])
})

// The cases sit on either side of each limit: 600 against 700 ms of length, and a pause of 2,000
// ms, which is bridged, against one of 2,100, which splits the rise.
test.each([
  ['too short', [{ atMs: 10_000, untilMs: 10_600 }], []],
  ['just long enough', [{ atMs: 10_000, untilMs: 10_700 }], [[10_000, 10_700]]],
  ['too quiet', [{ atMs: 10_000, untilMs: 12_000, lufs: -40 }], []],
  [
    'one with a pause',
    [
      { atMs: 10_000, untilMs: 11_000 },
      { atMs: 13_000, untilMs: 14_000 },
    ],
    [[10_000, 14_000]],
  ],
  [
    'two',
    [
      { atMs: 10_000, untilMs: 11_000 },
      { atMs: 13_100, untilMs: 14_000 },
    ],
    [
      [10_000, 11_000],
      [13_100, 14_000],
    ],
  ],
])('a rise of the sound that is %s', (_, bursts, spans) => {
  expect(findLoudnessLifts(framesWith(bursts)).map(({ startMs, endMs }) => [startMs, endMs])).toEqual(spans)
})

// Game sound is tested first: a mean of (0.6 + 0) / 2 = 0.3 already silences a scream of 0.9. The
// outburst needs no windows at all, and the word fails because its lift lasts 1,900 ms.
test.each<[string, Partial<LoudnessLift>, Partial<SoundScores>[], SocialCategory | undefined]>([
  ['the game itself', { peakLift: 20, overUsualPeak: 9 }, [{ gameAudio: 0.6, scream: 0.9 }, {}], undefined],
  ['a scream among cheers', {}, [{ hype: 0.5, scream: 0.08 }, { hype: 0.5 }], 'scream'],
  ['cheers', {}, [{ hype: 0.2 }, { hype: 0.2 }], 'hype'],
  ['faint cheers in a loud moment', { overUsualPeak: 2 }, [{ hype: 0.05 }, { hype: 0.05 }], 'hype'],
  ['an outburst of no known kind', { peakLift: 14, overUsualPeak: 4 }, [], 'hype'],
  ['talk', {}, [{ speech: 0.5 }, { speech: 0.5 }], 'chatter'],
  ['a word', { endMs: 11_900 }, [{ speech: 0.9 }, { speech: 0.9 }], undefined],
  ['what nobody can tell', {}, [{}, {}], undefined],
])('%s', (_, facts, scores, category) => {
  const [found] = detectSocialMoments(windowsFrom(10_000, scores), [lift(facts)], MINUTE_MS)
  expect(found?.category).toBe(category)
})

// The middle window is left out because the game is as loud as the laugh, but the gap of 1,000 ms
// is bridged. The score is the mean 0.3 * 1.5 plus 20 / 40, so 0.95. The lift overlaps the laugh
// and makes no moment of its own.
test('laughter takes in the rise of its sound', () => {
  const laughs = windowsFrom(20_400, [{ laughter: 0.2 }, { laughter: 0.4, gameAudio: 0.4 }, { laughter: 0.4 }])
  const lifts = [lift({ startMs: 21_000, endMs: 24_000, peakLift: 20, overUsualPeak: 9 })]
  expect(detectSocialMoments(laughs, lifts, MINUTE_MS)).toEqual([
    {
      id: 'social-laughter-20',
      offsetMs: 20_400,
      durationMs: 3000,
      category: 'laughter',
      score: expect.closeTo(0.95),
    },
  ])
})

test('a recording keeps as many moments as its length allows, and hype only for the best of them', () => {
  const lifts = Array.from({ length: 20 }, (_, index) =>
    lift({ startMs: index * 10_000, endMs: index * 10_000 + 1000, peakLift: 14 + index / 10, overUsualPeak: 5 }),
  )
  // Half an hour allows ceil(7.5) = 8 moments and 3 of hype. Later lifts are stronger, so the last
  // eight stay, and the five weaker ones among them turn into chatter.
  const found = detectSocialMoments([], lifts, 30 * MINUTE_MS)
  expect(found.map(({ id }) => id)).toEqual([
    ...[120, 130, 140, 150, 160].map((sec) => `social-chatter-${sec}`),
    ...[170, 180, 190].map((sec) => `social-hype-${sec}`),
  ])
})

test('the laughter model has the last word on laughter', async () => {
  const moments = (['laughter', 'laughter', 'hype', 'chatter', 'laughter'] as const).map(
    (category, index): SocialMoment => ({
      id: `social-${category}-${index}`,
      offsetMs: index * 1000,
      durationMs: 1000,
      category,
      score: 0.5,
    }),
  )
  // Each place belongs to the moment of the same index: just under the lower limit, right on it,
  // right on the upper limit, a low answer for something that was not laughter, and no answer.
  const sureness = [0.19, 0.2, 0.6, 0.1, undefined]
  const confirmed = await confirmLaughter(moments, async ({ offsetMs }) => sureness[offsetMs / 1000])
  expect(confirmed.map(({ id, score }) => [id, score])).toEqual([
    ['social-laughter-1', 0.5],
    ['social-laughter-2', 0.6],
    ['social-chatter-3', 0.5],
    ['social-laughter-4', 0.5],
  ])
})
