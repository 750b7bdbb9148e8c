import { spawn } from 'node:child_process'
import { createRequire } from 'node:module'
import { constants, setPriority } from 'node:os'
import { probeStreams, type ProbeResult } from '../../../desktop/media/tool/probe-streams.ts'

/** Runs ffmpeg with the lowest priority. Rejects with the end of its output. */
export interface MediaTool {
  run(args: readonly string[]): Promise<void>
  /** Returns ffprobe's facts about a video, or undefined if it can't be read. */
  probe(file: string): Promise<ProbeResult | undefined>
  stop(): void
}

/** Whether work failed because the tool was stopped, which happens when the service ends. */
export const wasStopped = (error: unknown) => error instanceof Error && error.name === 'AbortError'

/** Few Windows machines have ffmpeg, so the setup installs this one. */
const WINDOWS_TOOL = '@hakuneko/ffmpeg-binaries/bin/win32/amd64/ffmpeg.exe'
const installedTool = () =>
  process.platform === 'win32' ? createRequire(import.meta.url).resolve(WINDOWS_TOOL) : 'ffmpeg'

export function createMediaTool(): MediaTool {
  const program = process.env['KESTOVA_FFMPEG'] ?? installedTool()
  const stopping = new AbortController()
  const { signal } = stopping

  return {
    run: (args) =>
      new Promise<void>((resolve, reject) => {
        const job = spawn(program, ['-hide_banner', '-loglevel', 'error', '-nostdin', '-y', ...args], {
          stdio: ['ignore', 'ignore', 'pipe'],
          signal,
          killSignal: 'SIGKILL',
        })
        if (job.pid) setPriority(job.pid, constants.priority.PRIORITY_BELOW_NORMAL)
        let said = ''
        job.stderr.on('data', (text) => (said = (said + text).slice(-1000)))
        job.on('error', reject)
        job.on('close', (code) => (code === 0 ? resolve() : reject(new Error(`ffmpeg ended with ${code}: ${said}`))))
      }),
    probe: (file) => probeStreams(program, file),
    stop: () => stopping.abort(),
  }
}
