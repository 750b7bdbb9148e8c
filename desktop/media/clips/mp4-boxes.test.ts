/*
 * Builds tiny MP4 and Matroska files byte by byte and checks what the readers make of them: a
 * length where the header holds a sensible one, undefined where it is damaged or misleading. A
 * second test fills files with empty parts, so that a search that takes too long shows up.
 */
import { mkdtempSync, rmSync, writeFileSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { afterAll, expect, test } from 'vitest'
import { readMp4Duration } from './mp4-boxes.ts'
import { readSteadyFrameSec } from './steady-frames.ts'
import { readDuration } from './video-duration.ts'

const folder = mkdtempSync(join(tmpdir(), 'kestova-boxes-'))
afterAll(() => rmSync(folder, { recursive: true, force: true }))

/**
 * Big-endian; without values it gives an empty buffer, which serves as the content of empty boxes.
 */
const u32 = (...values: number[]) =>
  Buffer.from(values.flatMap((value) => [24, 16, 8, 0].map((bits) => (value >>> bits) & 255)))
/**
 * The size counts its own 8 header bytes. Passing another one makes special boxes: 0 runs to the
 * end, 4 is too small to be valid.
 */
const box = (type: string, content: Buffer, size = content.length + 8) =>
  Buffer.concat([u32(size), Buffer.from(type), content])
const longBox = (type: string, content: Buffer) =>
  Buffer.concat([u32(1), Buffer.from(type), u32(0, content.length + 16), content])
const header = box('mvhd', u32(0, 0, 0, 1000, 12_500))
/**
 * Version 1 has 64-bit times, which moves the time scale from byte 12 to 20 and the length from 16
 * to 24.
 */
const longHeader = box('mvhd', u32(0x01000000, 0, 0, 0, 0, 1000, 0, 12_500))

// The cut one keeps 30 of 36 bytes, leaving 14 of the 20 that the movie header needs. Dividing by
// a time scale of 0 gives Infinity, which is refused like 90,000 seconds.
test.each<[string, Buffer[], number | undefined]>([
  ['after the media', [box('ftyp', u32(0)), box('mdat', u32(1, 2)), box('moov', header)], 12.5],
  ['after media of the long form', [longBox('mdat', u32(1, 2, 3)), box('moov', longHeader)], 12.5],
  ['in a box that runs to the end', [box('moov', Buffer.concat([box('free', u32()), header]), 0)], 12.5],
  [
    'of the first fragment alone',
    [box('moov', Buffer.concat([header, box('mvex', u32())])), box('moof', u32())],
    undefined,
  ],
  ['cut off', [box('moov', header).subarray(0, 30)], undefined],
  ['behind a broken box', [box('free', u32(1), 4), box('moov', header)], undefined],
  ['without a time scale', [box('moov', box('mvhd', u32(0, 0, 0, 0, 12_500)))], undefined],
  ['longer than a day', [box('moov', box('mvhd', u32(0, 0, 0, 1, 90_000)))], undefined],
])('the length of a clip whose header is %s', async (name, boxes, expected) => {
  const path = join(folder, name)
  writeFileSync(path, Buffer.concat(boxes))
  expect(await readMp4Duration(path)).toBe(expected)
})

/** A header, a segment without an end, and nothing about it. */
const matroska = Buffer.from('1a45dfa3801853806701ffffffffffffff1549a96680', 'hex')

test.each([
  ['boxes', Buffer.alloc(0), box('free', u32())],
  ['tracks', u32(0, 0x6d6f6f76), box('trak', u32())],
  ['elements', Buffer.from('1a45dfa380', 'hex'), Buffer.from('ec80', 'hex')],
  ['clusters', matroska, Buffer.from('1f43b67580', 'hex')],
])('a film of a million bytes in empty %s keeps nobody busy', async (name, head, part) => {
  const path = join(folder, name)
  // The part is repeated until the million is full: 125,000 boxes of 8 bytes, or 500,000 elements
  // of 2.
  writeFileSync(path, Buffer.concat([head, Buffer.alloc(1_000_000, part)]))
  expect([await readDuration(path), await readSteadyFrameSec(path)]).toEqual([undefined, undefined])
})
