/*
 * Feeds timed pieces of sound into the evener and compares what reaches the pipe, as runs of equal
 * bytes. Each piece is filled with one value, so silence shows as 0.
 */
import { PassThrough } from 'node:stream'
import { expect, test } from 'vitest'
import { createEvenSound, FRAME_BYTES, SOUND_RATE } from './even-sound.ts'

const FRAMES_PER_MS = SOUND_RATE / 1000

/** The sound that comes out, as runs of equal parts: how many milliseconds of which value. */
function partsOf(pcm: Buffer) {
  const parts: [value: number, ms: number][] = []
  for (let at = 0; at < pcm.length; at += FRAME_BYTES) {
    const value = pcm.readUInt8(at)
    const last = parts.at(-1)
    if (last?.[0] === value) last[1] += 1 / FRAMES_PER_MS
    else parts.push([value, 1 / FRAMES_PER_MS])
  }
  return parts.map(([value, ms]) => [value, Math.round(ms)])
}

const heard = (atMs: number, ms: number, value: number) => ({
  atMs,
  pcm: Buffer.alloc(ms * FRAMES_PER_MS * FRAME_BYTES, value),
})

// The recording begins at 1_000. A piece of 150 ms from 900 loses its first 100 ms; pieces at
// 1_058 and 1_095 are 8 ms late and 5 ms early, within the tolerated 50.
test.each([
  [
    'one that comes late leaves silence before it',
    [heard(1_100, 50, 7)],
    [
      [0, 100],
      [7, 50],
    ],
  ],
  ['one from before the beginning is cut', [heard(900, 150, 7)], [[7, 50]]],
  [
    'a pause is kept',
    [heard(1_000, 50, 7), heard(1_200, 50, 8)],
    [
      [7, 50],
      [0, 150],
      [8, 50],
    ],
  ],
  [
    'uneven times of one stream make no gap',
    [heard(1_000, 50, 7), heard(1_058, 50, 7), heard(1_095, 50, 7)],
    [[7, 150]],
  ],
])('%s', (_what, sounds, parts) => {
  // Holds the longest case, 48_000 bytes, so that one read returns everything.
  const pipe = new PassThrough({ highWaterMark: 1e6 })
  const even = createEvenSound(pipe, 1_000)
  sounds.forEach(even.add)
  expect(partsOf(pipe.read() as Buffer)).toEqual(parts)
})
