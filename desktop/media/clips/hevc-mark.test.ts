/*
 * Checks the sample description of an HEVC film that runJob copied into an MP4 against a reference
 * that FFmpeg tagged as hvc1 itself, then cuts the copy to see that it still decodes.
 */
import { mkdtempSync, readFileSync, rmSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { afterAll, expect, test } from 'vitest'
import { colorAt, ffmpegPath, makeClip } from '../test/clips.ts'
import { argList } from '../tool/arg-list.ts'
import { runFfmpeg, runJob } from '../tool/run-ffmpeg.ts'
import { cutClip } from './clip-jobs.ts'

const folder = mkdtempSync(join(tmpdir(), 'kestova-hevc-'))
afterAll(() => rmSync(folder, { recursive: true, force: true }))

/** How the film describes its picture, up to the end of its decoder's headers. */
function descriptionIn(path: string) {
  const bytes = readFileSync(path)
  // A box's type stands after its four size bytes, so going back 4 gives the start of the box,
  // where its length is read.
  const headers = bytes.indexOf('hvcC') - 4
  // Begins at the type, not at the size before it. Boxes behind the decoder's headers are left out
  // of the comparison.
  return bytes.subarray(bytes.indexOf('hvc1'), headers + bytes.readUInt32BE(headers))
}

test('a copied HEVC film is marked as Apple’s players want it, and can be cut', async () => {
  const source = makeClip(join(folder, 'source.mp4'))
  const [recording, copy, expected, cut] = ['recording.ts', 'copy.mp4', 'expected.mp4', 'cut.mp4'].map((name) =>
    join(folder, name),
  ) as [string, string, string, string]
  const encoder = argList`-c:v libx265 -preset ultrafast -x265-params log-level=error -c:a copy`
  await runFfmpeg(ffmpegPath, [...argList`-i ${source}`, ...encoder, recording], 60_000, 'encode')

  await runJob(ffmpegPath, { args: argList`-i ${recording} -c copy ${copy}`, timeoutMs: 60_000, label: 'copy' })
  await runFfmpeg(ffmpegPath, argList`-i ${recording} -c copy -tag:v hvc1 ${expected}`, 60_000, 'expected')
  expect(descriptionIn(copy)).toEqual(descriptionIn(expected))

  // Half a second into the cut is 1.5 seconds into the copy.
  await cutClip(ffmpegPath, { input: copy, output: cut, startSec: 1, endSec: 2 })
  expect(colorAt(cut, 0.5)).toBe('blue')
})
