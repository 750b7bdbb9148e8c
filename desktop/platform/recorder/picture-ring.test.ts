import { execFileSync } from 'node:child_process'
import { join } from 'node:path'
import { expect, test } from 'vitest'
import { newTempFolder } from '../../files/test/temp-folder.ts'
import { ffmpegPath } from '../../media/test/clips.ts'
import { argList } from '../../media/tool/arg-list.ts'
import { createPictureRing } from './picture-ring.ts'

const TABLES_BYTES = 3 * 188

const newRing = () => createPictureRing({ folder: join(newTempFolder('ring'), 'buffer'), keepMs: 60_000 })

function makeStream(seconds: number, startSecond = 0) {
  const picture = argList`-v error -f lavfi -i testsrc2=s=320x180:r=30:d=${seconds} -c:v libx264 -g 30`
  const stream = argList`-muxdelay 0 -output_ts_offset ${startSecond} -f mpegts pipe:1`
  return execFileSync(ffmpegPath, [...picture, ...stream], { maxBuffer: 2 ** 26 })
}

test('a clip ends when it was asked for, however late its reader begins', async () => {
  const stream = makeStream(4)
  const ring = newRing()
  const half = Math.floor(stream.length / 2)
  ring.write(stream.subarray(0, half))
  const cut = ring.cut(0, Promise.resolve())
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

test('a clip whose window was hidden when it was to begin starts with the next picture', async () => {
  const ring = newRing()
  ring.beginStream()
  ring.write(makeStream(2, 10))
  ring.beginStream()
  ring.write(makeStream(2, 20))
  const startOf = (ms: number) => {
    const cut = ring.cut(ms, Promise.resolve())
    cut?.release()
    return cut?.startMs
  }
  expect(startOf(11_500)).toBe(11_500)
  expect(startOf(15_000)).toBeCloseTo(20_000, -2)
  await ring.clear()
})
