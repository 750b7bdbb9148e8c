/*
 * Feeds real transport streams, made by ffmpeg from a test pattern, into the picture ring and
 * checks the bytes and times of the cuts that come out. The tests cover where groups are stored,
 * which packets a clip contains, where it ends while more pictures arrive, and where it begins
 * around pauses.
 */
import { execFileSync } from 'node:child_process'
import { readdirSync } from 'node:fs'
import { join } from 'node:path'
import { expect, test, vi } from 'vitest'
import { newTempFolder } from '../../files/test/temp-folder.ts'
import { ffmpegPath } from '../../media/test/clips.ts'
import { argList } from '../../media/tool/arg-list.ts'
import { createPictureRing, type PictureRing } from './picture-ring.ts'
import { createStreamReader } from './transport-stream.ts'

/**
 * Room for the tables that the ring puts in front of each cut, in packets of 188 bytes.
 */
const TABLES_BYTES = 3 * 188

const newRing = () => createPictureRing({ folder: join(newTempFolder('ring'), 'buffer'), keepMs: 60_000 })

/**
 * At 30 pictures a second and a keyframe every 30, each second becomes one group. The start second
 * shifts the stream's clock, which lets a test leave pauses between streams. The output can exceed
 * Node's default limit of 1 MiB, hence the larger buffer.
 */
function makeStream(seconds: number, startSecond = 0) {
  const picture = argList`-v error -f lavfi -i testsrc2=s=320x180:r=30:d=${seconds} -c:v libx264 -g 30`
  const stream = argList`-muxdelay 0 -output_ts_offset ${startSecond} -f mpegts pipe:1`
  return execFileSync(ffmpegPath, [...picture, ...stream], { maxBuffer: 2 ** 26 })
}

async function readCut(ring: PictureRing, cut = ring.cut(0, Infinity, Promise.resolve())) {
  const parts: Buffer[] = []
  for await (const part of cut?.parts ?? []) parts.push(part)
  cut?.release()
  return Buffer.concat(parts)
}

test('what fits into the memory stays off the disk, and the rest is read back from there', async () => {
  const stream = makeStream(4)
  const read = async (memoryBytes: number, files: number) => {
    const folder = join(newTempFolder('ring'), 'buffer')
    const ring = createPictureRing({ folder, keepMs: 60_000, memoryBytes })
    ring.write(stream)
    // The ring writes its files in the background, so their number has to be awaited.
    await vi.waitFor(() => expect(readdirSync(folder)).toHaveLength(files))
    const content = await readCut(ring)
    await ring.clear()
    return content
  }
  const inMemory = await read(stream.length, 0)
  expect(inMemory.length).toBeGreaterThan(stream.length / 2)
  // Four seconds make four groups. The last is still open and stays in memory, so three files are
  // expected.
  expect((await read(0, 3)).equals(inMemory)).toBe(true)
})

test('a clip comes without the names that some media tools crash on', async () => {
  const ring = newRing()
  ring.write(makeStream(2))
  const content = await readCut(ring)
  expect(content.length).toBeGreaterThan(0)
  // The packet identifier is the low 13 bits of the two bytes after the sync byte; for packet 2
  // these begin at 2 * 188 + 1 = 377.
  const kinds = Array.from({ length: content.length / 188 }, (_, packet) => content.readUInt16BE(packet * 188 + 1))
  expect(kinds.map((kind) => kind & 0x1fff)).not.toContain(0x11)
  await ring.clear()
})

test('a clip ends when it was asked for, however late its reader begins', async () => {
  const stream = makeStream(4)
  const ring = newRing()
  const half = Math.floor(stream.length / 2)
  ring.write(stream.subarray(0, half))
  const cut = ring.cut(0, Infinity, Promise.resolve())
  // Lets the ring note the end of the cut before the second half arrives; otherwise that half
  // would belong to the clip.
  await Promise.resolve()
  ring.write(stream.subarray(half))

  const parts: Buffer[] = []
  for await (const part of cut?.parts ?? []) parts.push(part)
  const { length } = Buffer.concat(parts)
  expect(length).toBeGreaterThan(half / 2)
  expect(length).toBeLessThanOrEqual(half + TABLES_BYTES)
  cut?.release()
  await ring.clear()
})

test('a clip ends when it was asked for, although a busy machine brings more pictures at once', async () => {
  const stream = makeStream(6)
  const ring = newRing()
  ring.write(stream.subarray(0, stream.length / 3))
  // Nothing is awaited before the rest is written, so all six seconds are there when the end is
  // noted, and only the time limit can shorten the clip.
  const cut = ring.cut(0, 3_500, Promise.resolve())
  ring.write(stream.subarray(stream.length / 3))
  const pictures = createStreamReader().read(await readCut(ring, cut)).starts
  // A precision of -2 allows a difference of less than 50 ms.
  expect(Math.max(...pictures.map(({ wholeUntilMs }) => wholeUntilMs))).toBeCloseTo(3_500, -2)
  await ring.clear()
})

test('a clip whose window was hidden when it was to begin starts with the next picture, if that is in its time', async () => {
  const ring = newRing()
  // The pictures cover 10 to 12, 12.5 to 14.5 and 20 to 22 seconds. The first pause is shorter
  // than the ring's limit of 1.5 seconds for a change of size, the second is longer.
  for (const second of [10, 12.5, 20]) {
    ring.beginStream()
    ring.write(makeStream(2, second))
  }
  const startOf = (ms: number, untilMs = Infinity) => {
    const cut = ring.cut(ms, untilMs, Promise.resolve())
    cut?.release()
    return cut?.startMs
  }
  expect(startOf(11_500)).toBe(11_500)
  expect(startOf(12_250)).toBeCloseTo(11_900, -2) // while the size changes, the last picture stands
  expect(startOf(15_000)).toBeCloseTo(20_000, -2)
  // The first range ends before any picture, and the second lies wholly within the long pause.
  expect([startOf(0, 9_000), startOf(15_000, 19_000)]).toEqual([undefined, undefined])
  await ring.clear()
})
