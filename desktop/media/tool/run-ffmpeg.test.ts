import { spawn } from 'node:child_process'
import { once } from 'node:events'
import { expect, test } from 'vitest'
import { ffmpegPath } from '../test/clips.ts'
import { argList } from './arg-list.ts'
import { runFfmpeg, runFfmpegStreaming } from './run-ffmpeg.ts'
import { anyMediaJobRunning, killAllMediaJobs } from './run-process.ts'

const endless = argList`-re -f lavfi -i testsrc -f null -`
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
  const run = runFfmpeg(ffmpegPath, endless, 9000, 'test')
  expect(anyMediaJobRunning()).toBe(true)
  killAllMediaJobs()
  expect(anyMediaJobRunning()).toBe(false)
  await expect(run).rejects.toThrow('ffmpeg test exited null')
  await expect(runFfmpeg('/nowhere/ffmpeg', [], 9000, 'test')).rejects.toThrow('ENOENT')
})

const diskFull = () => Promise.reject(new Error('disk full'))

test('a consumer that fails ends the run', async () => {
  await expect(runFfmpegStreaming(ffmpegPath, endless, 9000, 'test', diskFull)).rejects.toThrow('disk full')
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
      return process.kill(pid, 0)
    } catch {
      return false
    }
  }
  expect(isRunning()).toBe(true)
  host.kill('SIGKILL')
  await expect.poll(isRunning, { timeout: 5000 }).toBe(false)
})
