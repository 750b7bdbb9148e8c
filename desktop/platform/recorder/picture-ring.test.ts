import { execFileSync } from 'node:child_process'
import { join } from 'node:path'
import { expect, test } from 'vitest'
import { newTempFolder } from '../../files/test/temp-folder.ts'
import { ffmpegPath } from '../../media/test/clips.ts'
import { argList } from '../../media/tool/arg-list.ts'
import { createPictureRing } from './picture-ring.ts'

const TABLES_BYTES = 3 * 188

test('a clip ends when it was asked for, however late its reader begins', async () => {
  const made = argList`-v error -f lavfi -i testsrc2=s=320x180:r=30:d=4 -c:v libx264 -g 30 -f mpegts pipe:1`
  const stream = execFileSync(ffmpegPath, made, { maxBuffer: 2 ** 26 })
  const ring = createPictureRing({ folder: join(newTempFolder('ring'), 'buffer'), keepMs: 60_000 })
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
