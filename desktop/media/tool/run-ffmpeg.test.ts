/*
 * Starts ffmpeg runs and checks the ways they can end: with full output, over the output limit, by
 * time-out, abort or shutdown, through a failing consumer or a killed host. It also checks that a
 * playlist posing as a video opens no other file. The tests share one temporary folder, removed at
 * the end, and the set of live jobs behind anyMediaJobRunning.
 */
import { spawn } from 'node:child_process'
import { once } from 'node:events'
import { mkdtempSync, rmSync, writeFileSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { afterAll, expect, test } from 'vitest'
import { ffmpegPath, makeClip } from '../test/clips.ts'
import { argList } from './arg-list.ts'
import { probeStreams } from './probe-streams.ts'
import { runFfmpeg, runStreamingJob } from './run-ffmpeg.ts'
import { anyMediaJobRunning, killAllMediaJobs } from './run-process.ts'

const folder = mkdtempSync(join(tmpdir(), 'kestova-ffmpeg-'))
afterAll(() => rmSync(folder, { recursive: true, force: true }))

/**
 * The test source has no end and -re holds it to real time, so this run lasts until something
 * stops it.
 */
const endless = argList`-re -f lavfi -i testsrc -f null -`
/**
 * One byte per sample at 8000 samples a second: noise(1) gives exactly the 8000 bytes allowed,
 * noise(2) gives 16000.
 */
const noise = (sec: number) => argList`-f lavfi -i anoisesrc=d=${sec}:r=8000 -f u8 pipe:1`

test('output comes back whole, and a run with more than allowed is stopped', async () => {
  expect((await runFfmpeg(ffmpegPath, noise(1), 9000, 'noise', { maxBytes: 8000 })).stdout).toHaveLength(8000)
  await expect(runFfmpeg(ffmpegPath, noise(2), 9000, 'noise', { maxBytes: 8000 })).rejects.toThrow(
    'ffmpeg noise exceeded 8000 bytes of output',
  )
})

test('a run ends on time-out, on abort, at shutdown, and with a missing program', async () => {
  await expect(runFfmpeg(ffmpegPath, endless, 300, 'test')).rejects.toThrow('ffmpeg test timed out')
  const signal = AbortSignal.timeout(100)
  await expect(runFfmpeg(ffmpegPath, endless, 9000, 'test', { signal })).rejects.toThrow('ffmpeg test was cancelled')
  // Not awaited yet: the job joins the live set before runFfmpeg first yields, so the next line
  // already sees it.
  const run = runFfmpeg(ffmpegPath, endless, 9000, 'test')
  expect(anyMediaJobRunning()).toBe(true)
  killAllMediaJobs()
  expect(anyMediaJobRunning()).toBe(false)
  await expect(run).rejects.toThrow('ffmpeg test exited null')
  await expect(runFfmpeg('/nowhere/ffmpeg', [], 9000, 'test')).rejects.toThrow('ENOENT')
})

test.each([
  ['clip.mp4', 'a playlist', '#EXTM3U\n#EXT-X-TARGETDURATION:2\n#EXTINF:2,\nprivate.ts\n#EXT-X-ENDLIST\n'],
  ['list.m3u8?.mp4', 'a playlist', '#EXTM3U\n#EXT-X-TARGETDURATION:2\n#EXTINF:2,\nprivate.ts\n#EXT-X-ENDLIST\n'],
  ['clip.mp4', 'a list of parts', 'ffconcat version 1.0\nfile private.ts\n'],
])('%s, which is really %s, shows no other files', async (name, _, content) => {
  // The file must exist, or the copy could fail merely because it is missing.
  makeClip(join(folder, 'private.ts'))
  const clip = join(folder, name)
  writeFileSync(clip, content)
  expect(await probeStreams(ffmpegPath, clip)).toBeUndefined()
  const copy = argList`-y -i ${clip} -c copy ${join(folder, 'copy.mp4')}`
  await expect(runFfmpeg(ffmpegPath, copy, 9000, 'copy')).rejects.toThrow(/not on whitelist|moov atom not found/)
})

const diskFull = () => Promise.reject(new Error('disk full'))

test('a consumer that fails ends the run', async () => {
  const job = { args: endless, timeoutMs: 9000, label: 'test', consume: diskFull }
  await expect(runStreamingJob(ffmpegPath, job)).rejects.toThrow('disk full')
  // runStreamingJob rejects only after the process has ended too, so no job is left here.
  expect(anyMediaJobRunning()).toBe(false)
})

test.skipIf(process.platform === 'win32')('nothing runs on when the host is killed', async () => {
  const script = `
    import { runFfmpeg } from ${JSON.stringify(new URL('run-ffmpeg.ts', import.meta.url).href)}
    const attach = (child) => console.log(child.pid)
    runFfmpeg(${JSON.stringify(ffmpegPath)}, ${JSON.stringify(endless)}, 60000, 'test', { attach })`
  const host = spawn(process.execPath, ['--import', 'tsx', '--input-type=module', '-e', script], {
    stdio: ['ignore', 'pipe', 'inherit'],
  })
  const [output] = (await once(host.stdout, 'data')) as [Buffer]
  const pid = Number(output.toString())
  const isRunning = () => {
    try {
      // Signal 0 only asks whether the process exists, and throws once it is gone.
      return process.kill(pid, 0)
    } catch {
      return false
    }
  }
  expect(isRunning()).toBe(true)
  host.kill('SIGKILL')
  // Polled, because the child ends a moment after its host.
  await expect.poll(isRunning).toBe(false)
})
