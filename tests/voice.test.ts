import { execFileSync } from 'node:child_process'
import { mkdirSync, writeFileSync } from 'node:fs'
import { join } from 'node:path'
import { setTimeout as delay } from 'node:timers/promises'
import { afterAll, beforeAll, expect, test, vi } from 'vitest'
import { findMediaTool } from '../desktop/media/tool/media-tool.ts'
import { startTestDesktop, type TestDesktop } from '../desktop/platform/test/test-desktop.ts'
import { tune, writeTuneModels } from '../desktop/voice/test/tune.ts'
import { type Kestova, startKestova } from './kestova.ts'

vi.setConfig({ testTimeout: 120_000 })

const RATE = 48_000
const silence = (seconds: number) => new Int16Array(seconds * RATE)
/** By then a clip of the second time would be there too. */
const SAID_AGAIN_MS = 4000
const GAME = 'Kestova Sample Game'

let desktop: TestDesktop
let kestova: Kestova

beforeAll(async () => {
  desktop = await startTestDesktop()
  const environment: Record<string, string> = {}
  kestova = await startKestova({
    environment,
    prepare(home) {
      const userData = join(home, 'user-data')
      mkdirSync(userData)
      const settings = { version: 4, autoClipEnabled: false, recordMicrophoneAudio: false }
      writeFileSync(join(userData, 'kestova-desktop-settings.json'), JSON.stringify(settings))
      const list = join(home, 'models.json')
      writeFileSync(list, JSON.stringify(writeTuneModels(join(userData, 'social-models'))))

      const sound = join(home, 'microphone.wav')
      const samples = [silence(6), tune(RATE), silence(0.5), tune(RATE), silence(1)]
      const raw = ['-f', 's16le', '-ar', String(RATE), '-ac', '1', '-i', '-']
      execFileSync(findMediaTool() ?? 'ffmpeg', ['-v', 'error', ...raw, sound], {
        input: Buffer.concat(samples.map(({ buffer }) => Buffer.from(buffer))),
      })
      environment['KESTOVA_LISTENING_MODELS'] = list
      environment['KESTOVA_BROWSER_FLAGS'] =
        `--use-fake-device-for-media-stream --use-file-for-fake-audio-capture=${sound}%noloop`
    },
  })
})
afterAll(async () => {
  await kestova?.stop()
  await desktop?.close()
})

const status = () => kestova.page.evaluate(() => electronAPI.settings.getVoiceClipStatus())
const clips = () => kestova.page.evaluate(() => electronAPI.media.getClips())
const isListening = async () => (await kestova.view()).windows.some(({ name }) => name === 'wake-word')

test('what the player says twice in a breath saves one clip, and nothing listens without a game', async () => {
  await expect.poll(status).toBe('waiting')
  expect(await isListening()).toBe(false)

  const game = desktop.run(process.execPath, '--import', 'tsx', 'desktop/platform/sample-game/sample-game.ts')
  await expect.poll(status, { timeout: 60_000 }).toBe('listening')
  await expect.poll(clips, { timeout: 60_000 }).toMatchObject([{ game: GAME }])
  await delay(SAID_AGAIN_MS)
  expect(await clips()).toHaveLength(1)

  game.kill()
  await expect.poll(status, { timeout: 30_000 }).toBe('waiting')
  expect(await isListening()).toBe(false)
})
