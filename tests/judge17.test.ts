/*
 * Records a stream in two files, deletes the first, and notes how the library and the clip's page
 * cope with the rest. The streaming program and Kestova work in the same home folder. The findings
 * go to a log and two screenshots instead of expectations, so the test fails only when a step
 * throws or time runs out.
 */
import { existsSync, readdirSync, renameSync, rmSync, appendFileSync, writeFileSync } from 'node:fs'
import { join } from 'node:path'
import { afterAll, beforeAll, test } from 'vitest'
import { startStreamingProgram, type StreamingProgram } from '../desktop/streams/test/streaming-program.ts'
import { type Kestova, startKestova, until } from './kestova.ts'
let kestova: Kestova
let program: StreamingProgram
const say = (...all: unknown[]) => appendFileSync('/tmp/j17.log', all.map((x) => typeof x === 'string' ? x : JSON.stringify(x)).join(' ') + '\n')
beforeAll(async () => {
  // `prepare` runs before the host starts, so the streaming program's settings already lie in the
  // home's .config folder, which the host gets as XDG_CONFIG_HOME.
  kestova = await startKestova({ async prepare(home) {
    program = await startStreamingProgram({ folder: join(home, 'Streams'), settingsFolder: join(home, '.config'), password: 'x' })
  } })
})
// The streaming program closes first, because `stop` deletes the home folder that holds its
// recordings and settings.
afterAll(async () => { appendFileSync('/tmp/j17.log', kestova.log.filter((l) => /vod|obs|stream/i.test(l)).join('\n')); await program.close(); await kestova.stop() })
const wait = (ms: number) => new Promise((r) => setTimeout(r, ms))
const status = () => kestova.page.evaluate(() => electronAPI.obs?.status())
/**
 * Shortens ids and paths for the log. `sec` is the stream's length: start and end 12,000 ms apart
 * give 12, and without either time there is no number.
 */
const list = async () => (await kestova.page.evaluate(async () => electronAPI.vod?.list()))?.map(({ id, state, error, segments, streamStartedMs, streamEndedMs, interrupted }) => ({ id: id.slice(0, 9), state, error, files: segments.map((s) => s.path.split('/').at(-1) + ' ' + s.durationSec), sec: streamEndedMs && streamStartedMs && (streamEndedMs - streamStartedMs) / 1000, interrupted }))
const clips = async () => (await kestova.page.evaluate(async () => electronAPI.media.getClips())).map(({ id, title, durationSec, vod, filePath }) => ({ id: id.slice(0, 18), title, durationSec, state: vod?.state, file: filePath.split('/').at(-1) }))
// The fixed waits take 6 + 6 + 4 + 4 = 20 seconds and the two polls up to 30 each, so about 80 of
// the 120 seconds allowed are spoken for.
test('first file gone', async () => {
  await kestova.page.evaluate(() => electronAPI.obs?.setSettings({ captureEnabled: true }))
  // `until` accepts anything but undefined, so a plain false would end the wait at once.
  await until(async () => (await status())?.state === 'connected' || undefined, 'obs')
  program.goLive()
  await wait(6000)
  await program.splitFile()
  await wait(6000)
  program.endStream()
  await until(async () => (await clips()).some((v) => v.state === 'ready') || undefined, 'ready')
  const dir = join(kestova.home, 'Streams')
  say(await list(), readdirSync(dir))
  rmSync(join(dir, 'stream 1.mp4'))
  await kestova.page.evaluate(() => electronAPI.media.scan())
  const id = await kestova.page.evaluate(async () => (await electronAPI.media.getClips())[0]?.id)
  say(await clips(), await kestova.page.evaluate(async () => (await electronAPI.media.getClips())[0]?.vod?.files))
  await kestova.page.goto(`http://kestova.localhost/content?clip=${id}`)
  await wait(4000)
  await kestova.page.screenshot({ path: '/tmp/j17-1.png' })
  say(await kestova.page.evaluate(() => [...document.querySelectorAll('video')].map((v) => [v.currentSrc.slice(-40), v.currentTime, v.duration, v.paused])))
  await wait(4000)
  await kestova.page.screenshot({ path: '/tmp/j17-2.png' })
}, 120_000)
