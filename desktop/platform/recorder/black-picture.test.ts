/*
 * Has ffmpeg draw two-second films and checks which of them isBlack takes for black.
 */
import { execFileSync } from 'node:child_process'
import { expect, test } from 'vitest'
import { ffmpegPath } from '../../media/test/clips.ts'
import { argList } from '../../media/tool/arg-list.ts'
import { isBlack } from './black-picture.ts'

const box = (size: number, color: string) => `drawbox=x=600:y=300:w=${size}:h=${size}:c=${color}:t=fill`

// Shrunk twentyfold to 2304 points, of which fewer than 11.52 may be bright, the 32-pixel box
// touches 2x2 points and passes as black; the 100-pixel one fills 5x5 and doesn't.
test.each([
  ['nothing but the pointer', `color=black:s=1280x720,${box(32, 'white')}`, true],
  ['a word in the dark', `color=black:s=1280x720,${box(100, '0x303030')}`, false],
  ['a night', 'color=0x0c0c0c:s=1280x720', false],
])('a screen that shows %s', async (_, picture, expected) => {
  const input = argList`-v error -f lavfi -i ${picture} -t 2`
  const film = execFileSync(ffmpegPath, [...input, ...argList`-pix_fmt yuv420p -c:v libx264 -f mpegts pipe:1`])
  async function* parts() {
    yield film
  }
  expect(await isBlack(ffmpegPath, { parts: parts(), release() {}, startMs: 0, startTicks: 0 })).toBe(expected)
})
