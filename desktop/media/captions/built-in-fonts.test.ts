/*
 * Installs the built-in fonts into an empty temporary folder, has ffmpeg write a word with each
 * into one picture, and looks for bright pixels in each font's own strip.
 */
import { execFileSync } from 'node:child_process'
import { mkdtempSync, rmSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { expect, test } from 'vitest'
import { ffmpegPath } from '../test/clips.ts'
import { builtInFonts } from './built-in-fonts.ts'

const [WIDTH, LINE] = [320, 60]

test('the media tool can draw with every built-in font, also where two need them at once', async () => {
  const folder = mkdtempSync(join(tmpdir(), 'kestova-fonts-'))
  const [fonts, others] = await Promise.all([builtInFonts(folder), builtInFonts(folder)])
  // Four families with four weights and Roboto with three; a face that cannot be installed is only
  // left out with a warning, so the count reveals it.
  expect(fonts).toHaveLength(19)
  expect(others).toEqual(fonts)
  const texts = fonts.map(
    ({ file }, line) => `drawtext=fontfile=${file}:text=Caption:fontsize=40:fontcolor=white:y=${line * LINE}`,
  )
  const input = [`color=black:s=${WIDTH}x${fonts.length * LINE}`, ...texts].join(',')
  const args = ['-v', 'error', '-f', 'lavfi', '-i', input, '-frames:v', '1', '-pix_fmt', 'gray', '-f', 'rawvideo', '-']
  const picture = execFileSync(ffmpegPath, args)
  const isDrawn = (_: unknown, line: number) =>
    picture.subarray(line * LINE * WIDTH, (line + 1) * LINE * WIDTH).some((pixel) => pixel > 200)
  expect(fonts.filter(isDrawn)).toEqual(fonts)
  rmSync(folder, { recursive: true })
})
