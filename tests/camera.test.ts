import { type ChildProcess, execFileSync, spawnSync } from 'node:child_process'
import { existsSync, mkdirSync, readdirSync, writeFileSync } from 'node:fs'
import { basename, dirname, join } from 'node:path'
import { setTimeout as sleep } from 'node:timers/promises'
import { afterAll, beforeAll, beforeEach, expect, test, vi } from 'vitest'
import { findMediaTool } from '../desktop/media/tool/media-tool.ts'
import { startTestDesktop, type TestDesktop } from '../desktop/platform/test/test-desktop.ts'
import type { LibraryClip } from '../shared/records/library.ts'
import { type Kestova, startKestova } from './kestova.ts'

const SCREEN = { width: 1920, height: 1080 }

let desktop: TestDesktop
let kestova: Kestova
let game: ChildProcess | undefined

beforeAll(async () => {
  desktop = await startTestDesktop(SCREEN)
  kestova = await startKestova({
    environment: { KESTOVA_BROWSER_FLAGS: '--use-fake-device-for-media-stream' },
    prepare(home) {
      mkdirSync(join(home, 'user-data'))
      const settings = { version: 4, captureHeight: 1080, facecamEnabled: true, recordMicrophoneAudio: false }
      writeFileSync(join(home, 'user-data', 'kestova-desktop-settings.json'), JSON.stringify(settings))
    },
  })
})
afterAll(async () => {
  await kestova?.stop()
  await desktop?.close()
})
beforeEach(async () => {
  const isPlayed = game?.exitCode === null && game.signalCode === null
  if (isPlayed) return
  game = desktop.run(process.execPath, '--import', 'tsx', 'desktop/platform/sample-game/sample-game.ts')
  const size = ['windowsize', '--sync', String(SCREEN.width), String(SCREEN.height), 'windowmove', '0', '0']
  const fillScreen = ['search', '--sync', '--name', 'Kestova Sample Game', ...size]
  await eventually(() => spawnSync('xdotool', fillScreen).status === 0) // it may not have its frame yet
})

const eventually = <T>(find: () => T | Promise<T>) => vi.waitUntil(find, { timeout: 240_000, interval: 200 })

/** The files that the camera has recorded. */
const footage = () => {
  const folder = join(kestova.userData, 'kestova-facecam')
  return existsSync(folder) ? readdirSync(folder) : []
}

/**
 * Where a clip's picture differs from the original without the camera, at half the size: a busy machine can't record
 * more. A picture may stand beside the next one of the original, in which the game has moved on; so the smallest
 * difference of half a second counts.
 */
function cameraIn({ filePath }: LibraryClip) {
  const before = join(dirname(filePath), '.originals', basename(filePath))
  const end = ['-sseof', '-2']
  const half = `scale=${SCREEN.width / 2}:${SCREEN.height / 2},format=gray`
  const filter = `[0]${half}[a];[1]${half}[b];[a][b]blend=all_mode=difference,bbox=min_val=40`
  const pictures = [...end, '-i', filePath, ...end, '-i', before, '-filter_complex', filter, '-t', '0.5']
  const { stderr } = spawnSync(findMediaTool() ?? 'ffmpeg', [...pictures, '-f', 'null', '-'], { encoding: 'utf8' })
  const places = [...stderr.matchAll(/x1:(\d+) x2:\d+ y1:(\d+) y2:\d+ w:(\d+) h:(\d+)/g)].map((found) => {
    const [, x = 0, y = 0, width = 0, height = 0] = found.map(Number)
    return { x, y, width, height }
  })
  return places.toSorted((one, other) => one.width * one.height - other.width * other.height)[0]
}

const about = (pixels: number) => expect.closeTo(pixels, -1) as number

test('a clip shows the camera recorded with the game, only once even if it is drawn again', async () => {
  // On a busy machine the recorder is seconds behind the camera, so that the clip ends before the key was pressed.
  await eventually(() => footage().length > 2)
  execFileSync('xdotool', ['key', '--delay', '80', 'F7'])
  const clip = (await eventually(async () => {
    const [found] = await kestova.page.evaluate(() => electronAPI.media.getClips())
    return found?.facecamInClip && !found.processing && found
  })) as LibraryClip
  const place = { x: about(730), y: about(363), width: about(211), height: about(158) }
  expect(cameraIn(clip)).toEqual(place)
  const again = await kestova.page.evaluate((clipId) => electronAPI.facecam.burn({ clipId }), clip.id)
  expect([again.ok, cameraIn(clip)]).toEqual([true, place])
})

test('the camera stops with the game, and its recordings are deleted', async () => {
  await eventually(() => footage().length > 0)
  game?.kill()
  await eventually(async () => (await kestova.view()).windows.every(({ name }) => name !== 'facecam'))
  expect(footage()).not.toEqual([])
  await kestova.restart()
  expect(footage()).toEqual([])
})

test('a camera that is unplugged leaves everything that it recorded until then', async () => {
  await eventually(() => footage().length > 0)
  await sleep(2_000) // into the next piece
  const unpluggedAt = Date.now()
  const browser = await kestova.page.context().browser()?.newBrowserCDPSession()
  await browser?.send('Browser.resetPermissions') // the page loses the camera, as if it had been unplugged
  await eventually(async () => (await kestova.view()).windows.every(({ name }) => name !== 'facecam'))
  const ends = footage().map((name) => name.match(/\d+/g)?.reduce((start, length) => start + Number(length), 0) ?? 0)
  expect(Math.max(...ends)).toBeGreaterThan(unpluggedAt - 500)
})
