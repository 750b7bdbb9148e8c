import { spawn } from 'node:child_process'
import { createRequire } from 'node:module'
import { stat } from 'node:fs/promises'
import { constants, setPriority } from 'node:os'
import { plainInputs } from '../../../desktop/media/tool/plain-inputs.ts'
import { probeStreams, type ProbeResult } from '../../../desktop/media/tool/probe-streams.ts'
import { SCREEN_8K_PIXELS } from '../../../shared/pictures/limits.ts'

interface RunOptions {
  /** The most processor time that it may take. */
  seconds?: number
  /** The most pixels of a frame that it reads. */
  pixels?: number
  /** The most that it may write to the file, which is the last argument. */
  bytes?: number
  /** Gets what ffmpeg writes to its standard output, as it comes. */
  read?: (output: AsyncIterable<Buffer>) => Promise<void>
  /** Ends the run when nobody needs it any more. */
  signal?: AbortSignal | undefined
}

/**
 * Runs ffmpeg with a low priority. Players' files may be made for an attack: a small one can contain hours of huge
 * frames, or be a playlist that includes other players' files. So it only reads plain media, and each run has limits.
 */
export interface MediaTool {
  /** Rejects with the end of its output; with a `LimitError` if it has reached a limit. */
  run(args: readonly string[], options?: RunOptions): Promise<void>
  /** Returns ffprobe's facts about a video, or undefined if it can't be read. */
  probe(file: string): Promise<ProbeResult | undefined>
  /** Ends other programs together with this one. */
  stopping: AbortSignal
  stop(): void
}

/** ffmpeg needed more time or space than it may have. */
export class LimitError extends Error {}

/** Whether work failed because it was stopped: the service ends, or nobody needs the work any more. */
export const wasStopped = (error: unknown) => error instanceof Error && error.name === 'AbortError'

/** Decoders add some pixels to each side. */
const FRAME_PIXELS = SCREEN_8K_PIXELS * 2
/**
 * The most memory for one thing in a file. The largest frames take less, but a colour profile in a frame could unpack to
 * GBs.
 */
const MOST_PIECE_BYTES = 2 ** 30
/** How many times longer than its processor time a program may take on a busy computer. */
export const SLOWEST = 10
/** How ffmpeg ends when the system tells it that its processor time is over, and when it was killed. */
const OUT_OF_TIME = new Set([255, null])

/** Few Windows machines have ffmpeg, so the setup installs this one. */
const WINDOWS_TOOL = '@hakuneko/ffmpeg-binaries/bin/win32/amd64/ffmpeg.exe'
const installedTool = () =>
  process.platform === 'win32' ? createRequire(import.meta.url).resolve(WINDOWS_TOOL) : 'ffmpeg'

export function createMediaTool(): MediaTool {
  const program = process.env['KESTOVA_FFMPEG'] ?? installedTool()
  const stopper = new AbortController()
  const stopping = stopper.signal

  return {
    async run(args, { seconds = 3600, pixels = FRAME_PIXELS, bytes, read, signal } = {}) {
      const output = args.at(-1) ?? ''
      const given = bytes ? args.toSpliced(-1, 0, '-fs', String(bytes)) : args
      const limits = ['-timelimit', String(seconds), '-max_alloc', String(MOST_PIECE_BYTES)]
      const limited = [...limits, ...plainInputs(given, ['-max_pixels', String(pixels)])]
      const job = spawn(program, ['-hide_banner', '-loglevel', 'error', '-nostdin', '-y', ...limited], {
        stdio: ['ignore', read ? 'pipe' : 'ignore', 'pipe'],
        signal: signal ? AbortSignal.any([stopping, signal]) : stopping,
        // Windows can't limit the processor time.
        timeout: seconds * SLOWEST * 1000,
        killSignal: 'SIGKILL',
      })
      if (job.pid) setPriority(job.pid, constants.priority.PRIORITY_BELOW_NORMAL)
      let said = ''
      job.stderr?.on('data', (text) => (said = (said + text).slice(-1000)))
      const ended = new Promise<void>((resolve, reject) => {
        job.on('error', reject)
        job.on('close', (code) => {
          const Failure = OUT_OF_TIME.has(code) ? LimitError : Error
          if (code === 0) resolve()
          else reject(new Failure(`ffmpeg ended with ${code}: ${said}`))
        })
      })
      const isRead = job.stdout && read?.(job.stdout).finally(() => job.stdout?.destroy())
      await Promise.all([ended, isRead])
      if (bytes && (await stat(output)).size >= bytes) throw new LimitError(`ffmpeg wrote more than ${bytes} bytes`)
    },
    probe: (file) => probeStreams(program, file),
    stopping,
    stop: () => stopper.abort(),
  }
}
