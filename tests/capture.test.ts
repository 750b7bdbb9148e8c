/*
 * Plays the sample game on a test desktop and checks what the program makes of it: clips with
 * their markers, picture and sound, and the banner that reminds the player. A tone of 3,000 Hz
 * plays to the device `voice` meanwhile, with the microphone turned off in the settings, so a clip
 * must not contain it. Each test starts the game itself and finishes with `endGame`, so that the
 * next one begins without an armed game.
 */
import { type ChildProcess, execFileSync } from 'node:child_process'
import { mkdirSync, writeFileSync } from 'node:fs'
import { join } from 'node:path'
import { afterAll, beforeAll, expect, test, vi } from 'vitest'
import { findMediaTool } from '../desktop/media/tool/media-tool.ts'
import { loudness } from '../desktop/platform/test/loudness.ts'
import { startTestDesktop, type TestDesktop } from '../desktop/platform/test/test-desktop.ts'
import type { LibraryClip } from '../shared/records/library.ts'
import { type Kestova, startKestova } from './kestova.ts'

const GAME = 'Kestova Sample Game'
const SPOKEN_HZ = 3_000
/** Longer than the reminder takes to appear. */
const REMINDER_MS = 5_000

let desktop: TestDesktop
let kestova: Kestova
let game: ChildProcess

beforeAll(async () => {
  desktop = await startTestDesktop()
  kestova = await startKestova({
    // Writes the settings before the program starts, so that they hold from its first moment.
    prepare(home) {
      mkdirSync(join(home, 'user-data'))
      const settings = { version: 4, autoClipEnabled: true, recordMicrophoneAudio: false }
      writeFileSync(join(home, 'user-data', 'kestova-desktop-settings.json'), JSON.stringify(settings))
    },
  })
  // `-re` plays the tone at its natural speed, and without a duration it does not end by itself.
  const voice = [
    '-v',
    'quiet',
    '-re',
    '-f',
    'lavfi',
    '-i',
    `sine=${SPOKEN_HZ}`,
    '-f',
    'pulse',
    '-device',
    'voice',
    'me',
  ]
  desktop.run(findMediaTool() ?? 'ffmpeg', ...voice)
})
afterAll(async () => {
  await kestova?.stop()
  await desktop?.close()
})

function startGame() {
  game = desktop.run(process.execPath, '--import', 'tsx', 'desktop/platform/sample-game/sample-game.ts')
}

const eventually = <T>(find: () => T | Promise<T>) => vi.waitUntil(find, { timeout: 90_000, interval: 200 })

const armedGame = () => kestova.page.evaluate(() => electronAPI.getArmedGame())

async function endGame() {
  game.kill()
  // Waits until the program has noticed the end; otherwise the next test could take the old game
  // for its own.
  await expect.poll(armedGame).toBeNull()
}

/** The clips with this title, once there are any. The game goes on, so more may follow. */
const clips = (wanted: string) =>
  eventually(async () => {
    const all = await kestova.page.evaluate(() => electronAPI.media.getClips())
    // An empty array is truthy and would end the wait at once, hence the check of the length.
    const found = all.filter(({ title }) => title === wanted)
    return found.length > 0 && found
  }) as Promise<readonly LibraryClip[]>

/** Whether the game shows the mark of the player's n-th kill in this round. */
function showsKill({ filePath }: LibraryClip, kill: number, atSec: number) {
  // The marks stand 22 pixels apart from x = 24, and 7 more lead into the mark. For the second
  // kill, this is 24 + 22 + 7 = 53.
  const pixel = `crop=2:2:${24 + 22 * (kill - 1) + 7}:31`
  const picture = ['-v', 'error', '-ss', String(atSec), '-i', filePath, '-frames:v', '1', '-vf', pixel]
  // The picture arrives as raw bytes in the order red, green, blue, so the first byte is the red
  // of the first pixel. Without a picture, it counts as 0 and the mark as not shown.
  const [red = 0] = execFileSync(findMediaTool() ?? 'ffmpeg', [...picture, '-f', 'rawvideo', '-pix_fmt', 'rgb24', '-'])
  return red > 128
}

test('a game in front is recorded, the clip key saves one clip, and three quick kills save another', async () => {
  startGame()
  await eventually(async () => (await armedGame())?.name === GAME)
  await eventually(() => kestova.log.filter((line) => line.endsWith('moment recorded: kill')).length === 3)
  // Two quick presses, of which only one clip may come, as the count near the end of the test
  // confirms.
  execFileSync('xdotool', ['key', '--delay', '80', 'F7', 'F7'])

  // The game's events are added to the clip a moment after it appears.
  const clip = (await eventually(async () => (await clips('Untitled')).find(({ markers }) => markers))) as LibraryClip
  expect(clip.game).toBe(GAME)
  // Counted back from the third kill, because a busy machine may only begin to record after the first.
  const secondKill =
    (clip.markers ?? [])
      .filter(({ category }) => category === 'kill')
      .map(({ atSec }) => atSec)
      .toSorted((a, b) => a - b)
      .at(-2) ?? 0
  // With kills at 10, 12 and 14 seconds, `secondKill` is 12: the second mark must be absent at 11
  // and present at 14.5.
  expect([secondKill - 1, secondKill + 2.5].map((atSec) => showsKill(clip, 2, atSec))).toEqual([false, true])

  // The clip must have sound at 110 Hz, but next to none at the frequency of the voice.
  expect(await loudness(clip.filePath, 0, 110)).toBeGreaterThan(-50)
  expect(await loudness(clip.filePath, 0, SPOKEN_HZ)).toBeLessThan(-55)

  const [automatic, ...others] = await clips(`${GAME} - Multi-kill x3`)
  // The sets ignore how often a category occurs, so three kill markers count once.
  expect(new Set(automatic?.markers?.map(({ category }) => category))).toEqual(new Set(['kill', 'multikill']))
  expect(others).toEqual([])
  expect(await clips('Untitled')).toHaveLength(1)
  await endGame()
})

test('nothing is recorded after a game, and the reminder stays away once it is turned off', async () => {
  const hasBanner = async () => (await kestova.view()).windows.some(({ name }) => name.includes('banner'))
  startGame()
  // The banner must appear while it is turned on, or its absence later would prove nothing.
  await eventually(hasBanner)
  await endGame()

  const { page } = kestova
  await page.getByRole('button', { name: 'Settings', exact: true }).click()
  await page.getByRole('button', { name: 'In-game overlay' }).click()
  await page.getByRole('switch', { name: 'In-game post banner', checked: true }).click()
  await page.getByRole('switch', { name: 'In-game post banner', checked: false }).waitFor()
  startGame()
  await eventually(armedGame)
  // Here the timeout is the success: the banner has stayed away for five seconds. Another error
  // would not match the text and would fail the test.
  await expect(vi.waitUntil(hasBanner, REMINDER_MS)).rejects.toThrow('Timed out')
  await endGame()
})
