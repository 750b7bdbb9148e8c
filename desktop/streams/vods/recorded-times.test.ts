import { expect, test } from 'vitest'
import { wallMsToVodOffsetStrict } from '../../../shared/vod-timeline.ts'
import { withTrueTimes } from './recorded-times.ts'

const file = { path: '', endedMs: null, container: 'mkv', sizeBytes: 1 } as const

/** Three files of 10 s each, recorded from 0 to 37 s, with a pause in the second and in the third. */
test.each([
  ['was seen', { lastPictureMs: 37_000 }],
  ['was not seen', {}],
])('files that OBS made late keep their places through pauses, when their end %s', (_, end) => {
  const pauses = [
    { fromMs: 12_000, untilMs: 15_000 },
    { fromMs: 30_000, untilMs: 34_000 },
  ]
  const told = [0, 11_000, 24_000].map((t0Ms) => ({ ...file, ...end, t0Ms, pauses, durationSec: 10 }))
  const segments = withTrueTimes(told)
  const seconds = [5, 10.5, 13, 16, 22.5, 23.5, 29, 32, 35].map((sec) => {
    const offsetMs = wallMsToVodOffsetStrict(segments, sec * 1000)
    return offsetMs === undefined ? undefined : offsetMs / 1000
  })
  expect(seconds).toEqual([5, 10.5, undefined, 13, 19.5, 20.5, 26, undefined, 28])
  expect(withTrueTimes(segments)).toEqual(segments) // it is asked again for each further file
})
