/*
 * Mixes a delayed, weaker copy of one noise with a second noise, and expects the delay back with
 * its sign. Unrelated noise and silence must give undefined, a sample rate of zero a RangeError.
 * The noise is seeded, so the thresholds meet the same samples in each run.
 */
import { expect, test } from 'vitest'
import { estimateLag } from './voice-lag.ts'

const RATE = 8000

/** Noise that is the same in every run. */
function noise(length: number, seed: number) {
  let state = seed
  return Float32Array.from({ length }, () => {
    state = (state + 0x6d2b79f5) | 0
    let mixed = Math.imul(state ^ (state >>> 15), 1 | state)
    mixed ^= mixed + Math.imul(mixed ^ (mixed >>> 7), 61 | mixed)
    return ((mixed ^ (mixed >>> 14)) >>> 0) / 2 ** 32 - 0.5
  })
}
const room = noise(RATE * 4, 7)
const voice = noise(RATE * 4, 42)
/**
 * A positive delay reads earlier samples: at 0.25 s, sample 2000 takes voice sample 0, and those
 * before it get 0.
 */
const delayed = (sec: number) => voice.map((_, i) => (voice[i - sec * RATE] ?? 0) * 0.3 + (room[i] ?? 0) * 0.1)

test.each([0.25, -0.5, 0])('a voice %f s later is found under the noise of a room', (sec) => {
  const lag = estimateLag(voice, delayed(sec), RATE, 1)
  expect(lag?.lagSec).toBeCloseTo(sec, 3)
  expect(lag?.confidence).toBeGreaterThan(0.5)
})

test('nothing is found where nothing is alike, or too quiet', () => {
  expect(estimateLag(voice, room, RATE, 1)).toBeUndefined()
  expect(estimateLag(voice, new Float32Array(RATE), RATE, 1)).toBeUndefined()
  expect(() => estimateLag(voice, room, 0, 1)).toThrow(RangeError)
})
