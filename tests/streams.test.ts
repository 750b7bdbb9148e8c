import { existsSync } from 'node:fs'
import { join } from 'node:path'
import { afterAll, beforeAll, expect, test } from 'vitest'
import { startStreamingProgram, type StreamingProgram } from '../desktop/streams/test/streaming-program.ts'
import { type Kestova, startKestova, until } from './kestova.ts'

let kestova: Kestova
let program: StreamingProgram

beforeAll(async () => {
  kestova = await startKestova({
    async prepare(home) {
      const settingsFolder = join(home, '.config')
      program = await startStreamingProgram({ folder: join(home, 'Streams'), settingsFolder, password: 'its own' })
    },
  })
})
afterAll(async () => {
  await program.close()
  await kestova.stop()
})

const obsStatus = () => kestova.page.evaluate(() => electronAPI.obs?.status())
const streamClip = () =>
  kestova.page.evaluate(async () => (await electronAPI.media.getClips()).find(({ vod }) => vod?.state === 'ready'))

test('a stream is recorded by itself, and a stretch of it becomes a clip', async () => {
  await kestova.page.evaluate(() => electronAPI.obs?.setSettings({ captureEnabled: true }))
  await until(async () => (await obsStatus())?.state === 'connected' || undefined, 'the streaming program')
  program.goLive()
  await until(() => program.isRecording() || undefined, 'the recording')
  await new Promise((streamed) => setTimeout(streamed, 4000))
  program.endStream()

  const stream = await until(streamClip, 'the stream in the library')
  expect(stream?.durationSec).toBeGreaterThan(3)
  expect(stream?.filePath).toMatch(/stream 1\.mp4$/)
  expect(existsSync(join(kestova.home, 'Streams', 'stream 1.mkv'))).toBe(false)
  await kestova.seen(({ notices }) => notices.find(({ body }) => body.startsWith('Your stream is ready')))

  const trim = await kestova.page.evaluate((id) => electronAPI.media.trimClip(id, 1, 3), stream?.id ?? '')
  expect(trim).toMatchObject({ ok: true, savedCopy: true })

  const left = await kestova.page.evaluate(async () =>
    electronAPI.vod?.deleteVod((await electronAPI.vod?.list())?.[0]?.id ?? ''),
  )
  expect(left).toEqual([])
  expect(existsSync(stream?.filePath ?? '')).toBe(false)
})
