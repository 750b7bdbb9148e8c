/*
 * Checks which stretches of which segments show a clip, with times in seconds that a helper turns
 * into milliseconds.
 */
import { expect, test } from 'vitest'
import { planFacecamCut } from './plan-cut.ts'

/** Segments from and to these seconds. */
const plan = (clip: [fromSec: number, toSec: number], ...recorded: [fromSec: number, toSec: number][]) =>
  planFacecamCut({
    segments: recorded.map(([from, to], index) => {
      // Named after its place in the arguments, so the expected parts show that segments are
      // sorted by time.
      return { file: String(index), startedAtEpochMs: from * 1000, durationMs: (to - from) * 1000 }
    }),
    clipStartMs: clip[0] * 1000,
    clipEndMs: clip[1] * 1000,
  })
const whole = { offsetSec: 0, heldMs: 0, truncated: false }

test('a clip is cut from the segments that show it, overlaps once', () => {
  expect(plan([3, 12], [10, 15.2], [0, 5.2], [5, 10.2])).toEqual({
    ...whole,
    durationSec: 9,
    parts: [
      { file: '1', inSec: 3, durationSec: 2 },
      { file: '2', inSec: 0, durationSec: 5 },
      { file: '0', inSec: 0, durationSec: 2 },
    ],
  })
})

// In the dropout, 10 to 12 is a gap of 2000 ms, over the limit of 1000, so only the piece from 12
// counts: 12 - 3 = 9 seconds of offset. In the last case 50 ms of picture is under 100, so the
// piece before stands longer.
test.each([
  ['after a dropout of two seconds', plan([3, 16], [0, 5], [5, 10], [12, 17]), { truncated: true, offsetSec: 9 }],
  ['that began during the clip', plan([0, 5], [2, 7]), { ...whole, offsetSec: 2, durationSec: 3 }],
  ['that ended during the clip', plan([0, 5], [0, 4]), { ...whole, durationSec: 4 }],
  ['that stalled for a moment', plan([0, 9], [0, 4.5], [5, 10]), { heldMs: 500, durationSec: 9 }],
  ['whose last piece is too short for a picture', plan([0, 5.05], [0, 5], [5, 6]), { heldMs: 50, durationSec: 5.05 }],
])('a camera %s', (_what, found, expected) => {
  expect(found).toMatchObject(expected)
})

test('a camera that began after the clip shows nothing of it', () => {
  expect(plan([0, 5], [5, 10])).toBeUndefined()
})
