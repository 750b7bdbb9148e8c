/*
 * Checks how offsets on a stream recording map to the wall clock and back, with gaps and pauses,
 * and the spans of games and camera places built on that. The last test covers the helpers that
 * measure and place a camera region.
 */
import { expect, test } from 'vitest'
import { isValidRegion, mapSourceRect, normaliseRegion } from './camera-geometry.ts'
import {
  dominantGame,
  regionTimeline,
  vodOffsetToWallMs,
  wallMsToVodOffset,
  wallMsToVodOffsetStrict,
} from './vod-timeline.ts'

const segment = (t0Ms: number, durationSec: number) => ({
  path: '',
  t0Ms,
  durationSec,
  endedMs: null,
  container: 'mp4' as const,
  sizeBytes: 0,
})
/**
 * Later file first, as callers need not sort. The earlier one ends at 1,060,000, which leaves a
 * gap of 40 seconds.
 */
const segments = [segment(1_100_000, 30), segment(1_000_000, 60)]

test('a recording of two files maps to the clock and back', () => {
  expect(vodOffsetToWallMs(segments, 70_000)).toBe(1_110_000)
  // This time lies in the gap, so it counts as the start of the second file; the strict variant
  // has no answer.
  expect(wallMsToVodOffset(segments, 1_070_000)).toBe(60_000)
  expect(wallMsToVodOffsetStrict(segments, 1_070_000)).toBeUndefined()
  expect(wallMsToVodOffset(segments, 1_200_000)).toBeUndefined()
})

test('what was paused shifts nothing that came before or after it', () => {
  // With 30 seconds paused, the file's 60 seconds last until 1,090,000 on the clock.
  const paused = { ...segment(1_000_000, 60), pauses: [{ fromMs: 1_020_000, untilMs: 1_050_000 }] }
  const next = segment(1_100_000, 30)
  expect([1_010_000, 1_020_000, 1_040_000, 1_060_000].map((at) => wallMsToVodOffset([paused, next], at))).toEqual([
    10_000, 20_000, 20_000, 30_000,
  ])
  expect(wallMsToVodOffsetStrict([paused, next], 1_040_000)).toBeUndefined()
  expect([10_000, 30_000, 70_000].map((offset) => vodOffsetToWallMs([paused, next], offset))).toEqual([
    1_010_000, 1_060_000, 1_110_000,
  ])
})

test('the game that covers most of a cut names it', () => {
  const spans = [
    { offsetMs: 0, name: 'A' },
    { offsetMs: 10_000, name: 'B' },
  ]
  expect(dominantGame(spans, [{ startSec: 6, endSec: 15 }])).toBe('B')
  // Both cover 5 seconds, and a tie goes to the span met first.
  expect(dominantGame(spans, [{ startSec: 5, endSec: 15 }])).toBe('A')
  expect(dominantGame([], [])).toBeNull()
})

test('of two places of the camera at one time the later counts, and repeats are dropped', () => {
  const [left, right] = [
    { x: 0, y: 0, w: 0.2, h: 0.2 },
    { x: 0.8, y: 0, w: 0.2, h: 0.2 },
  ]
  // The shift puts two samples on each time: left and right at 0, right and none at 1000.
  const samples = [left, right, right, null].map((region, index) => ({ atMs: 1_000_000 + (index >> 1) * 1000, region }))
  expect(regionTimeline(segments, samples)).toEqual([
    { offsetMs: 0, region: right },
    { offsetMs: 1000, region: null },
  ])
})

test('a camera is neither tiny nor the whole picture, and a mirrored one sits on the other side', () => {
  const canvas = { width: 1000, height: 1000 }
  expect(normaliseRegion({ x: 0, y: 0, w: 1000, h: 700 }, canvas)).toBeUndefined()
  expect(normaliseRegion({ x: 0, y: 0, w: 100, h: 30 }, canvas)).toBeUndefined()
  // The part beyond the right edge is cut off, so a width of 200 becomes 0.1.
  expect(normaliseRegion({ x: 900, y: 0, w: 200, h: 300 }, canvas)).toEqual({ x: 0.9, y: 0, w: 0.1, h: 0.3 })
  expect(isValidRegion({ x: 0.5, y: 0.5, w: 0.5, h: 0.2 })).toBe(true)
  expect(isValidRegion({ x: 0.5, y: 0.5, w: 0.51, h: 0.2 })).toBe(false)
  const item = { sourceWidth: 100, sourceHeight: 100, scaleX: -1 }
  const face = { x: 0, y: 0, w: 10, h: 10 }
  // Scaled by 2, the face is 20 wide; mirrored, it ends at the right edge: 200 - 20 = 180.
  expect(mapSourceRect(face, { x: 0, y: 0, w: 200, h: 200 }, item)).toEqual({ x: 180, y: 0, w: 20, h: 20 })
})
