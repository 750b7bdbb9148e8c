/*
 * Runs computed sound through the suppressor, directly and as a byte stream. With a silent
 * microphone the mix must come back unchanged and in place, although overlapping frames delay it
 * inside. Where mix and microphone are equal, a delta of -1 must leave silence.
 */
import { buffer } from 'node:stream/consumers'
import { expect, test } from 'vitest'
import { micSuppressStream, MicSuppressor } from './mic-suppressor.ts'

/** Frames of mix and microphone, each the same left and right. */
const frames = (count: number, mix: (t: number) => number, mic: (t: number) => number) =>
  Float32Array.from({ length: count * 4 }, (_, i) => (i % 4 < 2 ? mix : mic)(Math.floor(i / 4)))
const tone = (t: number) => Math.sin(t / 10)
const silence = () => 0

// Half an analysis frame is 512, so these counts stop just before, on and just after that border.
test.each([0, 1, 511, 512, 513, 3000])('%i frames in, as many out, in line', (count) => {
  const suppressor = new MicSuppressor(0)
  const out = [...suppressor.push(frames(count, tone, silence)), ...suppressor.flush()]
  expect(out).toHaveLength(count * 2)
  expect(out.every((sample, i) => Math.abs(sample - tone(Math.floor(i / 2))) < 1e-6)).toBe(true)
  expect(suppressor.flush()).toHaveLength(0)
  expect(() => suppressor.push(new Float32Array(4))).toThrow('the suppressor was already flushed')
})

test('a mix that is all voice becomes silent, however the stream is cut', async () => {
  const bytes = Buffer.from(frames(5000, tone, tone).buffer)
  const stream = micSuppressStream(-1)
  // 1003 bytes are 62 input frames and 11 bytes, so cuts fall inside samples and the rest must be
  // carried over.
  for (let position = 0; position < bytes.length; position += 1003)
    stream.write(bytes.subarray(position, position + 1003))
  stream.end()
  const out = await buffer(stream)
  expect(out).toHaveLength(5000 * 2 * 4)
  const samples = new Float32Array(Uint8Array.from(out).buffer)
  expect(samples.every((sample) => Math.abs(sample) < 1e-9)).toBe(true)
})
