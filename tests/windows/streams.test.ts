import { copyFileSync, utimesSync } from 'node:fs'
import { dirname, join } from 'node:path'
import { afterAll, beforeAll, expect, test, vi } from 'vitest'
import { type StreamingProgram, startStreamingProgram } from '../../desktop/streams/test/streaming-program.ts'
import { obs } from '../../shared/bridge/obs.ts'
import { vod } from '../../shared/bridge/vod.ts'
import { fromWindows, holdOpen, toWindows } from './wine.ts'
import { startOnWindows, type WindowsKestova } from './windows-kestova.ts'

let kestova: WindowsKestova
let program: StreamingProgram
beforeAll(async () => {
  kestova = await startOnWindows({
    async prepare(home) {
      program = await startStreamingProgram({
        folder: join(home, 'Videos'),
        settingsFolder: join(home, 'AppData', 'Roaming'),
        password: 'its own',
        tellPath: (path) => toWindows(path).replaceAll('\\', '/'),
      })
    },
  })
})
afterAll(async () => {
  await program?.close()
  await kestova?.stop()
})

const streams = () => kestova.ask(vod.list)

test('a stream is recorded, and its file is recognised when the folder is searched', async () => {
  await kestova.ask(vod.setSettings, { convertMkvOnImport: false })
  await kestova.ask(obs.setSettings, { captureEnabled: true })
  await vi.waitUntil(async () => (await kestova.ask(obs.status)).state === 'connected', 30_000)
  program.goLive()
  await vi.waitUntil(program.isRecording, 30_000)
  await new Promise((streamed) => setTimeout(streamed, 4000))
  program.endStream()
  const stream = await vi.waitUntil(async () => (await streams()).find(({ state }) => state === 'ready'), 60_000)
  const [{ path, durationSec } = { path: '' }] = stream.segments
  expect(path).toMatch(/^C:\\.*\\Videos\\stream 1\.mkv$/)
  expect(durationSec).toBeGreaterThan(3)

  const recording = fromWindows(path)
  const copies = ['played.mkv', 'written.mkv'].map((name) => join(dirname(recording), name)) as [string, string]
  for (const copy of copies) copyFileSync(recording, copy)
  const anHourAgo = Date.now() / 1000 - 3600 // the search skips younger files
  for (const file of [recording, ...copies]) utimesSync(file, anHourAgo, anHourAgo)
  const letGo = [await holdOpen(copies[0]), await holdOpen(copies[1], 'writes')]
  expect(await kestova.ask(vod.scanFolder)).toMatchObject([{ path: toWindows(copies[0]) }])
  expect((await streams()).map(({ segments }) => segments.length)).toEqual([1])
  await Promise.all(letGo.map((end) => end()))
})
