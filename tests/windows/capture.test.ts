/*
 * Checks on Windows that the program arms itself for a game in front and saves a clip on F7 and on
 * a mouse button while other files are being held open. One program and one sample game are
 * started beforehand and stopped afterwards. The steps lean on each other: the game has to be
 * armed and played for longer than a clip before the key is pressed, and the first clip's title is
 * what the mouse button's clip is counted by.
 */
import { type ChildProcess, execFile, execFileSync } from 'node:child_process'
import { basename, join } from 'node:path'
import { setTimeout as sleep } from 'node:timers/promises'
import { promisify } from 'node:util'
import { afterAll, beforeAll, expect, test, vi } from 'vitest'
import { argList } from '../../desktop/media/tool/arg-list.ts'
import { findMediaTool } from '../../desktop/media/tool/media-tool.ts'
import { probeStreams, videoSize } from '../../desktop/media/tool/probe-streams.ts'
import { gameState } from '../../shared/bridge/game-state.ts'
import { hotkeys } from '../../shared/bridge/hotkeys.ts'
import { media } from '../../shared/bridge/media.ts'
import { startOnWindows, type WindowsKestova } from './windows-kestova.ts'
import { fromWindows, holdNewFiles, startSampleGame } from './wine.ts'

const GAME = 'Kestova Sample Game'
const CLIP_SECONDS = 30
const SCAN_MS = 6_000
const ffmpeg = findMediaTool() ?? 'ffmpeg'
/** The place where the game marks a round's first kill in yellow, looked at once a second. */
const FIRST_KILL = 'fps=1,crop=2:2:31:31'
/**
 * The filter leaves 2 by 2 pixels, and rgb24 takes three bytes for each, so one looked-at second
 * is 12 bytes of raw output.
 */
const BYTES_A_SECOND = 2 * 2 * 3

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

test('a game in front is recorded, and a key or mouse button saves a clip despite a virus scanner', async () => {
  await vi.waitUntil(async () => (await armed())?.name === GAME, 60_000)
  const userData = join(kestova.home, 'AppData', 'Roaming', 'Kestova')
  // Both watches begin before the key press, because they concern files that the save creates. The
  // functions they return give the names that are checked below.
  const letGoRecords = await holdNewFiles(userData, SCAN_MS)
  const letGo = await holdNewFiles(join(userData, '.staging'), SCAN_MS)
  // Two seconds more than a clip is long, so that a whole clip's worth of play lies behind the key
  // press.
  await sleep((CLIP_SECONDS + 2) * 1000)
  execFileSync('xdotool', ['key', 'F7'])

  // The clip is listed at once, but gets its game a moment later.
  const clip = await vi.waitUntil(
    async () => (await kestova.ask(media.getClips)).find(({ game: name }) => name === GAME),
    60_000,
  )
  expect(await letGo()).toContain(basename(fromWindows(clip.filePath)))
  expect(await letGoRecords()).toContain('kestova-clip-index.json.tmp')
  expect(clip.durationSec).toBeGreaterThanOrEqual(CLIP_SECONDS)
  expect(clip.durationSec).toBeLessThan(CLIP_SECONDS + 0.5)
  const file = fromWindows(clip.filePath)
  const probe = await probeStreams(ffmpeg, file)
  expect(probe && videoSize(probe)).toEqual({ width: 960, height: 540 })
  const colors = argList`-v error -i ${file} -vf ${FIRST_KILL} -f rawvideo -pix_fmt rgb24 pipe:1`
  const { stdout: pixels } = await promisify(execFile)(ffmpeg, colors, { encoding: 'buffer' })
  // Second 3 starts at byte 36. Each slice runs on to the end of the output, but only its first
  // pixel is read. A second without bytes counts as black through the defaults of 0.
  const seconds = Array.from({ length: CLIP_SECONDS }, (_, second) => pixels.subarray(second * BYTES_A_SECOND))
  expect(seconds.some(([red = 0, , blue = 0]) => red > 200 && blue < 120)).toBe(true)

  // Counts the clips that share the first one's title, so the mouse button's clip shows as a rise
  // from 1 to 2.
  const byHand = async () => (await kestova.ask(media.getClips)).filter(({ title }) => title === clip.title).length
  expect(await byHand()).toBe(1)
  await kestova.ask(hotkeys.setMouseHotkey, 'clip', 4, 0)
  // X counts the wheel's directions as buttons 4 to 7, so its button 8 is the first one at the
  // side.
  execFileSync('xdotool', ['click', '8']) // the fourth button
  await vi.waitUntil(async () => (await byHand()) === 2, 60_000)

  game.kill()
  await vi.waitUntil(async () => (await armed()) === null, 30_000)
})
