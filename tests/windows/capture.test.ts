import { type ChildProcess, execFileSync } from 'node:child_process'
import { setTimeout as sleep } from 'node:timers/promises'
import { afterAll, beforeAll, expect, test, vi } from 'vitest'
import { findMediaTool } from '../../desktop/media/tool/media-tool.ts'
import { probeStreams, videoSize } from '../../desktop/media/tool/probe-streams.ts'
import { gameState } from '../../shared/bridge/game-state.ts'
import { media } from '../../shared/bridge/media.ts'
import { startOnWindows, type WindowsKestova } from './windows-kestova.ts'
import { fromWindows, startSampleGame } from './wine.ts'

const CLIP_SECONDS = 30
const ffmpeg = findMediaTool() ?? 'ffmpeg'
/** Where the game marks the player's first kill in yellow. */
const FIRST_KILL = 'crop=2:2:31:31'

let kestova: WindowsKestova
let game: ChildProcess
beforeAll(async () => {
  kestova = await startOnWindows()
  game = startSampleGame()
})
afterAll(async () => {
  game?.kill()
  await kestova?.stop()
})

const armed = () => kestova.ask(gameState.getArmedGame)

test('a game in front arms the buffer, and the clip key saves its last seconds', async () => {
  await vi.waitUntil(async () => (await armed())?.name === 'Kestova Sample Game', 60_000)
  await sleep((CLIP_SECONDS + 2) * 1000)
  execFileSync('xdotool', ['key', 'F7'])

  const clip = await vi.waitUntil(async () => (await kestova.ask(media.getClips))[0], 30_000)
  expect(clip.game).toBe('Kestova Sample Game')
  // Under load Wine delivers the last pictures late.
  expect(clip.durationSec).toBeGreaterThan(CLIP_SECONDS - 1)
  expect(clip.durationSec).toBeLessThan(CLIP_SECONDS + 1)
  const file = fromWindows(clip.filePath)
  const probe = await probeStreams(ffmpeg, file)
  expect(probe && videoSize(probe)).toEqual({ width: 960, height: 540 })
  const lastPicture = ['-v', 'error', '-sseof', '-1', '-i', file, '-frames:v', '1']
  const pixel = ['-vf', FIRST_KILL, '-f', 'rawvideo', '-pix_fmt', 'rgb24', '-']
  const [red = 0, , blue = 0] = execFileSync(ffmpeg, [...lastPicture, ...pixel])
  expect([red > 200, blue < 120]).toEqual([true, true])

  game.kill()
  await vi.waitUntil(async () => (await armed()) === null, 30_000)
})
