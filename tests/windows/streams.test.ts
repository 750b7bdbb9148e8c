/*
 * Records one stream with a test streaming program and checks that a search of the folder
 * afterwards reports only the file that no stream accounts for. The hooks fill the variables that
 * the test uses. Two older recordings are written and held open before Kestova's first start, so
 * its own search meets them in that state too.
 */
import { utimesSync, writeFileSync } from 'node:fs'
import { join } from 'node:path'
import { afterAll, beforeAll, expect, test, vi } from 'vitest'
import { type StreamingProgram, startStreamingProgram } from '../../desktop/streams/test/streaming-program.ts'
import { obs } from '../../shared/bridge/obs.ts'
import { vod } from '../../shared/bridge/vod.ts'
import { fromWindows, holdOpen, toWindows } from './wine.ts'
import { startOnWindows, type WindowsKestova } from './windows-kestova.ts'

let kestova: WindowsKestova
let program: StreamingProgram
let played: string
const letGo: (() => Promise<unknown>)[] = []
/** The search skips files of the last minutes. */
const anHourAgo = Date.now() / 1000 - 3600

beforeAll(async () => {
  kestova = await startOnWindows({
    async prepare(home) {
      const folder = join(home, 'Videos')
      program = await startStreamingProgram({
        folder,
        settingsFolder: join(home, 'AppData', 'Roaming'),
        password: 'its own',
        // Keeps the drive letter but uses forward slashes: `C:\a\b` becomes `C:/a/b`.
        tellPath: (path) => toWindows(path).replaceAll('\\', '/'),
      })
      // There and held before the program starts, because it also searches by itself.
      played = join(folder, 'played.mkv')
      const written = join(folder, 'written.mkv')
      for (const file of [played, written]) {
        writeFileSync(file, 'an earlier recording')
        utimesSync(file, anHourAgo, anHourAgo)
      }
      // Both holds let others only read, but the second handle has write access, as an unfinished
      // recording's would. The search is expected to return the first file and leave out the
      // second.
      letGo.push(await holdOpen(played), await holdOpen(written, 'writes'))
    },
  })
})
afterAll(async () => {
  // The holders end first, since their handles would block the removal of the folder in `stop`.
  // The optional calls cover a setup that failed before it set these variables.
  await Promise.all(letGo.map((end) => end()))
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
  // Four seconds of streaming leave room for the check that the recording lasts more than three.
  await new Promise((streamed) => setTimeout(streamed, 4000))
  program.endStream()
  const stream = await vi.waitUntil(async () => (await streams()).find(({ state }) => state === 'ready'), 60_000)
  // Without a segment, the path is empty and the next check fails with a readable message.
  const [{ path, durationSec } = { path: '' }] = stream.segments
  expect(path).toMatch(/^C:\\.*\\Videos\\stream 1\.mkv$/)
  expect(durationSec).toBeGreaterThan(3)

  // The recording is only seconds old, so the search would skip it for its age. Once it is
  // backdated, only being recognised can keep it out of the result.
  utimesSync(fromWindows(path), anHourAgo, anHourAgo)
  expect(await kestova.ask(vod.scanFolder)).toMatchObject([{ path: toWindows(played) }])
  // One number stands for each stream: a second stream would give `[1, 1]`, and a second segment
  // in the same one `[2]`.
  expect((await streams()).map(({ segments }) => segments.length)).toEqual([1])
})
